import { expect, test } from 'vitest'
import { relativeProjectPath } from './projectJson'

test.each([
  ['/work/app/runs/a.json', 'runs/a.json'],
  ['.', 'app'],
  ['/work/app2/a.json', ''],
  ['', ''],
])('the path %j is shown as %j', (path, shown) => {
  expect(relativeProjectPath('/work/app', path)).toBe(shown)
})
