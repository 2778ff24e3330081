#pragma once

// Names the desktop's proxy in the environment, where libcurl and the built-in browser look for one. A proxy
// that the user named there himself stays. To be called before anything else runs.
void use_desktop_proxy();
