/** Style of a notice at the top of the window. Side panels begin below the notice, as it may report the result of a click in the panel. */
export const noticePlace = { anchorName: '--window-notice' }
