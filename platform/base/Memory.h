// How a program gets its memory from the system.
#pragma once

namespace Memory {

// For a program that does one job on much data and ends: memory comes in large pages and is kept until the end. Getting
// it in small ones takes such a job a quarter of its time. To be called first; does nothing where it can't be had.
void forOneJob();

} // namespace Memory
