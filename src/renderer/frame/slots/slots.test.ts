import { expect, test } from 'vitest'
import type { Contribution } from './contribution'
import { findShortcut } from './shortcuts'
import { gatherSlots } from './slots'

const Nothing = () => null
const run = () => {}

test.each<[string, Contribution]>([
  ['the view feed', { views: { feed: Nothing } }],
  [
    'the panel files',
    { panels: [{ id: 'files', title: 'Files', width: { preferred: 300, min: 200 }, Content: Nothing }] },
  ],
  ['the shortcut alt+o', { shortcuts: [{ key: 'o', alt: true, run }] }],
])('only one area can have %s', (what, area) => {
  expect(() => gatherSlots([area, {}])).not.toThrow()
  expect(() => gatherSlots([area, {}, area])).toThrow(`Two areas contribute ${what}.`)
})

const palette = { key: 'k', run }
const orb = { key: 'o', alt: true, run }
const none = { code: '', ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, repeat: false }

test.each([
  ['Control+K with caps lock', { key: 'K', ctrlKey: true }, palette],
  ['K alone', { key: 'k' }, undefined],
  ['Command+Shift+K', { key: 'k', metaKey: true, shiftKey: true }, undefined],
  ['Command+O', { key: 'o', code: 'KeyO', metaKey: true }, undefined],
  ['Command+Option+O on a Mac', { key: 'ø', code: 'KeyO', metaKey: true, altKey: true }, orb],
  ['a letter written with AltGr', { key: 'ó', code: 'KeyO', ctrlKey: true, altKey: true }, undefined],
])('%s', (_, press, meant) => {
  expect(findShortcut({ ...none, ...press }, [palette, orb])).toBe(meant)
})
