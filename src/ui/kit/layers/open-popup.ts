const openTriggers = [
  '[role="combobox"]',
  ...['menu', 'listbox', 'tree', 'grid', 'dialog', 'true'].map((popup) => `[aria-haspopup="${popup}"]`),
]
  .map((trigger) => `${trigger}[aria-expanded="true"]`)
  .join()

/** Finds the control whose popup (a list, a menu or the like) has the focus or belongs to the focused field. */
export function openPopupTrigger(focused: Element | null): Element | undefined {
  if (!focused) return undefined
  const around = focused.closest(openTriggers) ?? undefined
  let trigger = around
  let innermost = around
  for (const candidate of document.querySelectorAll(openTriggers))
    for (const popup of popupsOf(candidate))
      if (popup.contains(focused) && (!innermost || (popup !== innermost && innermost.contains(popup))))
        [trigger, innermost] = [candidate, popup]
  return trigger
}

const popupsOf = (trigger: Element) =>
  ['aria-controls', 'aria-owns']
    .flatMap((attribute) => trigger.getAttribute(attribute)?.split(/\s+/) ?? [])
    .flatMap((id) => document.getElementById(id) ?? [])
