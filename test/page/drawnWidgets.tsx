/** A component library's widgets. The `output` shows what they have told the page. */
import { Checkbox, Dialog, Select, Switch } from 'radix-ui'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'

function Widgets() {
  const [state, setState] = useState({ newsletter: false, dark: false, fruit: 'apple', saved: '' })
  const change = (changed: Partial<typeof state>) => setState({ ...state, ...changed })
  const saveButton = (saved: string) => (
    <button type="button" onClick={() => change({ saved })}>
      Save
    </button>
  )
  return (
    <form>
      <label htmlFor="news">The newsletter</label>
      <Checkbox.Root
        id="news"
        name="newsletter"
        checked={state.newsletter}
        onCheckedChange={newsletter => change({ newsletter: newsletter === true })}
      />
      <label htmlFor="dark-mode">Dark mode</label>
      <Switch.Root
        id="dark-mode"
        name="dark"
        checked={state.dark}
        onCheckedChange={dark => change({ dark })}
      />
      <Select.Root name="fruit" value={state.fruit} onValueChange={fruit => change({ fruit })}>
        <Select.Trigger aria-label="Fruit">
          <Select.Value />
        </Select.Trigger>
        <Select.Portal>
          <Select.Content>
            {['apple', 'pear'].map(fruit => (
              <Select.Item key={fruit} value={fruit}>
                <Select.ItemText>{fruit}</Select.ItemText>
              </Select.Item>
            ))}
          </Select.Content>
        </Select.Portal>
      </Select.Root>
      {saveButton('page')}
      <Dialog.Root>
        <Dialog.Trigger type="button">Edit</Dialog.Trigger>
        <Dialog.Portal>
          <Dialog.Content aria-describedby={undefined}>
            <Dialog.Title>Draft</Dialog.Title>
            {saveButton('dialog')}
          </Dialog.Content>
        </Dialog.Portal>
      </Dialog.Root>
      <output>{JSON.stringify(state)}</output>
    </form>
  )
}

flushSync(() => createRoot(document.body.appendChild(document.createElement('div'))).render(<Widgets />))
