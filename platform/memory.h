#pragma once

void release_memory();  // gives back what the process holds but no longer uses
