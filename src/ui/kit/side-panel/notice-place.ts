/** The style of a notice at the window's top. Side panels begin below it, as it may report the result of a click in the panel. */
export const noticePlace = { anchorName: '--window-notice' }
