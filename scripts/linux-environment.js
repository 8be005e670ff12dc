/**
 * Environment variables with which the application starts on Linux. `MALLOC_MMAP_THRESHOLD_` is a size in bytes: the C library returns each
 * freed block of that size or more to the system. By default, it raises this limit with each larger block, and the application's processes
 * keep 20 MB that they don't use.
 */
export const linuxEnvironment = { MALLOC_MMAP_THRESHOLD_: '131072' }
