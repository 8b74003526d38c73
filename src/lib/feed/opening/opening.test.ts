import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { openingLine } from './openingLine'
import { readLocalOpening } from './readers'

const NOW = Date.parse('2025-03-02T12:00:00Z')
const LINE = 'Approve the invoice for March hosting'
const NEEDS = '## Needs you (2025-03-02)'

test.each([
  [
    'what needs the person comes first',
    `## Today (2025-03-02)\nThe beans were watered twice\n${NEEDS}\n- ${LINE}`,
    LINE,
  ],
  ['marks are removed', `${NEEDS}\r\n* ↑ **Approve** [the invoice](a.md) for \`March\` hosting`, LINE],
  ['today takes prose, under the file’s date', `Last updated: 2025-03-03\n## Today\n${LINE}`, LINE],
  ['elsewhere only bullets count', `${NEEDS}\n${LINE}`, null],
  ['too old', `Last updated: 2025-02-27\n## Today\n${LINE}`, null],
  ['too far ahead', `## Today (2025-03-04)\n${LINE}`, null],
  ['no real day', `## Today (2025-02-30)\n${LINE}`, null],
  ['a standing priority', `## What matters now (2025-03-02)\n- ${LINE}`, null],
  ['fenced', `${NEEDS}\n~~~\n- ${LINE}\n~~~`, null],
  [
    'short, empty or unsafe',
    `${NEEDS}\n- Too short\n- Nothing needs you at the moment\n- The password of the router is new`,
    null,
  ],
])('%s', (_, notes, line) => expect(openingLine(notes, NOW)).toBe(line))

test('notes are read only inside their project', async () => {
  const folder = temporaryFolder()
  writeTree(folder, { 'a/nuvro/now.md': `${NEEDS}\n- ${LINE}`, 'b/nuvro/other.md': '' })
  symlinkSync(join(folder, 'a/nuvro/now.md'), join(folder, 'b/nuvro/now.md'))
  expect(await readLocalOpening(join(folder, 'a'), NOW)).toBe(LINE)
  await expect(readLocalOpening(join(folder, 'b'), NOW)).rejects.toThrow('leads out')
})
