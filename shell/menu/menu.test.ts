import { expect, test } from 'vitest'
import { acceleratorLabel, isPressed, parseAccelerator } from '../accelerator'
import type { KeyStroke } from '../page/keyStroke'
import { itemWithId, menuItems, menuRows } from './items'

const none = { control: false, alt: false, shift: false, meta: false }

test.each<[string, NodeJS.Platform, Partial<KeyStroke>, boolean]>([
  ['CmdOrCtrl+Shift+N', 'linux', { key: 'N', code: 'KeyN', control: true, shift: true }, true],
  ['CmdOrCtrl+Shift+N', 'darwin', { key: 'N', code: 'KeyN', control: true, shift: true }, false],
  ['CmdOrCtrl+R', 'linux', { key: 'R', code: 'KeyR', control: true, shift: true }, false],
  ['CmdOrCtrl+R', 'linux', { key: 'к', code: 'KeyR', control: true }, true],
  ['CmdOrCtrl+R', 'linux', { key: 'p', code: 'KeyR', control: true }, false],
  ['CmdOrCtrl+Alt+O', 'darwin', { key: 'ø', code: 'KeyO', meta: true, alt: true }, true],
  ['CmdOrCtrl+Alt+1', 'linux', { key: '&', code: 'Digit1', control: true, alt: true }, true],
  ['CmdOrCtrl+Plus', 'linux', { key: '=', code: 'Equal', control: true }, true],
  ['F11', 'linux', { key: 'F11', code: 'F11' }, true],
])('%s on %s, pressed as %o: %s', (shortcut, platform, stroke, pressed) => {
  expect(isPressed(parseAccelerator(shortcut, platform), { ...none, ...stroke } as KeyStroke)).toBe(pressed)
})

test('a shortcut reads as its system writes it, and a misspelt one is refused', () => {
  const label = (platform: NodeJS.Platform) =>
    acceleratorLabel(parseAccelerator('CommandOrControl+Alt+9', platform), platform)
  expect([label('darwin'), label('linux')]).toEqual(['⌥⌘9', 'Ctrl+Alt+9'])
  expect(() => parseAccelerator('Comand+9')).toThrow('no shortcut')
})

test('lines stand only between groups, and what is disabled cannot be chosen', () => {
  const line = { type: 'separator' } as const
  const items = menuItems([
    line,
    { label: 'R&&D & more' },
    line,
    { label: 'Hidden', visible: false },
    line,
    { label: '&Off', enabled: false, submenu: [{ label: 'Inside' }] },
    line,
  ])
  const rows = menuRows(items)
  expect(rows.map(row => (row.separator ? '-' : row.label))).toEqual(['R&D & more', '-', 'Off'])
  expect(itemWithId(items, rows[0]!.id)).toBe(items[1])
  expect(itemWithId(items, rows[2]!.rows![0]!.id)).toBeUndefined()
})
