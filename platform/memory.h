#pragma once

void release_memory();  // gives the system back memory that the program no longer uses
