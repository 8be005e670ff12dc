/** The style of a notice at the window's top. Side panels begin below it: it may tell what came of a click there. */
export const noticePlace = { anchorName: '--window-notice' }
