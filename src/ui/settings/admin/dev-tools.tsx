/*
 * Asks once for the list of open windows and shows a button for each. A click requests the
 * developer tools by the window's id, and a text in the reply is shown below the buttons as the
 * address for a debugger.
 */
import { useEffect, useState } from 'react'
import { callMain, openDevTools, type WindowCalls } from '../../../core/window-calls'
import { machine } from '../../../platform/machine'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'

/**
 * Derived from the call's return type, so it follows changes to that call.
 */
type OpenWindow = ReturnType<WindowCalls['get-all-windows']>[number]

/** A button for each window and process that opens its developer tools. Processes without a page show an address for a debugger instead. */
export function DevToolsButtons({ hasWebView = false }: { hasWebView?: boolean }) {
  const [windows, setWindows] = useState<readonly OpenWindow[]>([])
  const [address, setAddress] = useState<{ name: string; text: string }>()
  // `void` drops the promise, because an effect may return only a cleanup function. Windows that
  // open later are missing until the component mounts again.
  useEffect(() => void callMain(machine, 'get-all-windows').then(setWindows), [])
  const open = async ({ id, name }: OpenWindow) => {
    const text = await openDevTools({ windowId: id })
    // Without a text, the address from an earlier click stays visible.
    if (text) setAddress({ name, text })
  }
  return (
    <>
      <Buttons>
        {windows.map((window) => (
          <Button key={window.id} variant="secondary" onClick={() => void open(window)}>
            {window.name}
          </Button>
        ))}
        {hasWebView && (
          <Button variant="secondary" onClick={() => void openDevTools({ webview: true })}>
            webview
          </Button>
        )}
      </Buttons>
      {address && (
        <Paragraph role="status" level="small" style={{ userSelect: 'text', overflowWrap: 'anywhere' }}>
          A debugger can connect to "{address.name}" at {address.text}
        </Paragraph>
      )}
    </>
  )
}

export const Buttons = kitElement('div')({ display: 'flex', flexWrap: 'wrap', gap: 12 })
