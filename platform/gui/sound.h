#pragma once
// A sound server that hangs holds whoever asks it. So for a sound the program starts itself once more, with
// an argument that tells it to play the sound and end.

inline constexpr char sound_argument[] = "--play-sound";
void start_sound();
int play_sound(int argc, char** argv);  // what `main` does with the argument
