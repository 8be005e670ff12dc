/**
 * Environment variables with which the application starts on Linux. The C library then returns every freed block from this number of bytes
 * on to the system. By default, it raises this limit with each larger block, and the application's processes keep 20 MB that they don't use.
 */
export const linuxEnvironment = { MALLOC_MMAP_THRESHOLD_: '131072' }
