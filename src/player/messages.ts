import { defineMessages } from '../members/locale/catalog'

export const messages = defineMessages({
  notRecorded:
    "Your ride can't be saved to this computer at the moment. Is the disk full? Keep riding: nothing is lost as long as GlimmerFenn is open.",
  recordingEnded: "This ride can't be saved. Please end it and start the workout again.",
})
