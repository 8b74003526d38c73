import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { reviewDesign } from './reviewDesign'

const NINE_WORDS = 'This is where you can see all your work'

function review(files: Record<string, string>) {
  const cwd = temporaryFolder()
  mkdirSync(join(cwd, 'src'))
  const tokens = { 'tokens.css': '--tw-sand: 200 150 100;\n--tw-clay : 200 150 100 ;\n--x: #36f;' }
  for (const [name, text] of Object.entries({ ...tokens, ...files }))
    writeFileSync(join(cwd, 'src', name), text)
  return reviewDesign({ cwd })
}

test.each([
  ['a.ts', 'name.toUpperCase() // no uppercase', ['no-all-caps']],
  ['a.mjs', 'uppercase', []],
  ['a.ts', 'PR#36f &#115; #3366ffaa // #36f\n/* a\n#36f */', []],
  ['a.ts', '/* a\nb */ go("x //y", "/*", #36f)', ['foreign-accent']],
  ['a.css', 'a { // #C89664', ['use-color-token']],
  ['brand-icon.tsx', '#36f', []],
  ['a.ts', '#0fc #f0c #001 #778', []],
  ['a.css', 'rgba(255,255,255,0.05)\nrgba(255,255,255,0.5) bg-white/10', []],
  ['a.css', 'rgba(0, 0, 0, 0.2)\n#FFF bg-white/10', ['no-pure-bw', 'no-pure-bw']],
  ['a.ts', 'backdrop-blur\n'.repeat(8), []],
  ['a.ts', 'backdrop-blur\n'.repeat(9), ['glass-density']],
  ['globals.css', 'gradient '.repeat(15), ['gradient-density']],
  [
    'A.tsx',
    `<p>${NINE_WORDS}</p>\n  ${NINE_WORDS}.\nhint={"${NINE_WORDS}"}`,
    Array(3).fill('show-dont-explain'),
  ],
  ['A.tsx', `<p>${NINE_WORDS.slice(5)}</p><p>${NINE_WORDS} expired</p>\n// <p>${NINE_WORDS}</p>`, []],
])('%s with %j', async (name, text, rules) => {
  expect((await review({ [name]: text })).findings.map(({ rule }) => rule)).toEqual(rules)
})

test('a drift costs once however often it occurs, and a critical finding fails the review', async () => {
  const found = await review({ 'a.ts': '#c89664 #fff\n'.repeat(9), 'b.ts': '#c89664 uppercase #36f' })
  expect(found).toMatchObject({ score: 100 - 25 - 8 - 1, ok: false, totalHexLiterals: 20, tokensKnown: 1 })
  expect(found.findings[1]).toMatchObject({ file: 'src/a.ts', line: 1, count: 10, files: 2 })
  expect(found.findings[1]?.message).toContain('`--tw-clay`')
})
