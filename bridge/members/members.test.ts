import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { members } from '.'

const src = fileURLToPath(new URL('../../src', import.meta.url))

test('every request and message has its handler in the main process, and every event a sender', () => {
  const code = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .filter(file => /^(assembly|features|lib)\b.*(?<!\.test)\.ts$/.test(file))
    .map(file => readFileSync(join(src, file), 'utf8'))
    .join('\n')
  const words = new Set(code.match(/\w[\w.]*/g))
  expect(Object.keys(members).filter(name => !words.has(name))).toEqual(['onOpenThread'])
})
