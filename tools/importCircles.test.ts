import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { importCircles } from './importCircles.mjs'

test.each([
  ["export { a as c } from './a'", [['a.ts', 'b.ts', 'c.ts', 'a.ts']]],
  ["export const c = () => import('./a')", []],
  ["import type { a } from './a'; export let c: typeof a", []],
])('the way back: %s', async (last, circles) => {
  const folder = temporaryFolder()
  const modules = {
    'a.ts': "import { b } from './b'; export const a = b",
    'b.ts': "import './b.css'; import { c } from './c'; export const b = c",
    'c.ts': last,
  }
  for (const [file, text] of Object.entries(modules)) writeFileSync(join(folder, file), text)
  expect(await importCircles(folder, Object.keys(modules))).toEqual(circles)
})
