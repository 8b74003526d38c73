import { expect, test } from 'vitest'
import { createInlineLayer } from './inlineLayer'

test('an element gets back exactly what it had before the first look', () => {
  const vars = new Map([['--accent', 'red']])
  const attrs = new Map([['data-if-colors', 'own']])
  const show = createInlineLayer({
    style: {
      getPropertyValue: name => vars.get(name) ?? '',
      setProperty: (name, value) => void vars.set(name, value ?? ''),
      removeProperty: name => String(vars.delete(name)),
    },
    getAttribute: name => attrs.get(name) ?? null,
    setAttribute: (name, value) => void attrs.set(name, value),
    removeAttribute: name => void attrs.delete(name),
  })
  show({
    vars: { '--accent': 'blue', '--ink': 'black' },
    attrs: { 'data-if-colors': 'surface', 'data-new': '' },
  })
  show({ vars: { '--accent': 'green', '--line': 'grey' }, attrs: {} })
  expect([...vars]).toEqual([
    ['--accent', 'green'],
    ['--line', 'grey'],
  ])
  show({ vars: {}, attrs: {} })
  expect([[...vars], [...attrs]]).toEqual([[['--accent', 'red']], [['data-if-colors', 'own']]])
})
