import { once } from 'node:events'
import { createWindow, type Rectangle } from './window'

export const askRole = 'ask'

/**
 * Asks the user a question in a small window in the middle of `area`. Returns the index of the chosen button. Closing the window counts as
 * choosing the last one.
 */
export async function ask(title: string, text: string, buttons: readonly string[], area: Rectangle): Promise<number> {
  const width = 460
  const placed = (height: number) => ({
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  })
  const window = createWindow(askRole, { bounds: placed(200) })
  let chosen = buttons.length - 1
  window.on('message', (message: any) => {
    if ('height' in message) {
      if (message.height !== window.bounds.height) window.setBounds(placed(message.height))
      window.show()
    } else {
      chosen = message.chosen
      window.destroy()
    }
  })
  window.load(`data:text/html;charset=utf-8,${encodeURIComponent(page(title, text, buttons))}`, script)
  await once(window, 'closed')
  return chosen
}

const page = (title: string, text: string, buttons: readonly string[]) => `<!doctype html>
<title>${escaped(title)}</title>
<style>
  body { margin: 0; padding: 20px 24px; background: #252525; color: #fff; font: 15px/1.45 sans-serif }
  p { margin: 0 0 20px; white-space: pre-wrap; overflow-wrap: anywhere }
  div { position: sticky; bottom: 20px; display: flex; justify-content: flex-end; gap: 10px }
  button { min-width: 90px; padding: 8px 16px; border: 0; border-radius: 4px; background: #4a4a4a; color: inherit; font: inherit }
  button:first-child { background: #da291c }
</style>
<p>${escaped(text)}</p>
<div>${buttons.map((button) => `<button>${escaped(button)}</button>`).join('')}</div>`

const escaped = (text: string) => text.replace(/[&<]/g, (sign) => (sign === '&' ? '&amp;' : '&lt;'))

const script = `addEventListener('load', () => {
  const buttons = [...document.querySelectorAll('button')]
  for (const [chosen, button] of buttons.entries()) button.onclick = () => post({ chosen })
  addEventListener('keydown', ({ key }) => key === 'Escape' && buttons.at(-1).click())
  // Enter does the same as closing the window. A key that is still held from the window before mustn't choose anything else.
  buttons.at(-1).focus()
  // A hidden window doesn't know its frame yet, and on Linux no window does.
  const fit = () => post({ height: document.body.offsetHeight + Math.max(outerHeight - innerHeight, 40) })
  addEventListener('resize', fit)
  fit()
})`
