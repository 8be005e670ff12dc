import { defineMessages } from '../members/locale/catalog'

/** Texts that members read when the application can't start, or can't store their rides. */
export const messages = defineMessages({
  cantStart: "GlimmerFenn can't start.",
  fullDisk: 'The disk with its data is full. Make some room there, then start it again.',
  noAccess:
    'It may not write to the folder with its data. Give yourself the right to write there, also to all that it holds, then start it again.',
  noBrowser: 'It needs Chromium, Chrome or Edge to show its windows, and found none. Install one of them, then start it again.',
  runsSilently: "It is already running but doesn't answer. End its process {processId}, then start it again.",
  log: 'The log is in {folder}.',
  almostFullDisk: "The disk with GlimmerFenn's data is almost full. Make some room there before you ride, or your ride may be lost.",
  okay: 'Okay',
  quit: 'Quit',
})
