/** Menus, lists, date pickers and tooltips also open inside dialogs, which lie at 9999. */
export const layerZIndex = 10_000

/**
 * Attributes of menus and date pickers, which stand at the end of the page. They have the focus and close themselves on Escape,
 * so focus traps and panels that close on Escape leave alone what `layerSelector` finds.
 */
export const layerMarker = { 'data-kit-layer': '' }
export const layerSelector = '[data-kit-layer]'
