import { symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../../test/support/trustedFolder'
import { writeSkill } from '../../../../test/support/writeSkill'
import { walkSkillManifestFiles } from './skillFiles'
import { skillFrontmatter } from './skillFrontmatter'
import { discoverCursorLocalSkillManifests, skillNameFromManifest } from './skillManifests'
import { createSlashSkillCatalog } from './slashSkillCatalog'

test.each([
  ['/r/a/b/SKILL.md', 'a/b'],
  ['/r/a/b/c/skills/d/SKILL.md', 'b:d'],
  ['/r/a/skills/d/SKILL.md', 'a:d'],
  ['/r/.system/a/SKILL.md', 'a'],
  ['/r/SKILL.md', ''],
])('%s is called "%s"', (path, name) => expect(skillNameFromManifest(path, ['/other', '/r'])).toBe(name))

test.each([
  ['quotes', '---\r\nname: Tidy\r\ndescription: "Say \\"hi\\""\r\n---\r\n', 'tidy', 'Say "hi"'],
  [
    'a folded value',
    '---\n  name: nested\ndescription: >-\n  On the next line\n---\n',
    '',
    'On the next line',
  ],
  [
    'no front matter',
    'name: bare\n# Title\n- Use `this` as [the guide](x) tells you',
    'bare',
    'Use this as the guide tells you',
  ],
  ['short lines', '# The title\nShort.', '', 'The title'],
  ['many words', `description: ${'x'.repeat(300)}`, '', `${'x'.repeat(217)}...`],
])('a manifest with %s', async (_, text, name, description) => {
  expect(await skillFrontmatter(writeSkill(temporaryFolder(), text))).toEqual({ name, description })
})

test("a project's skill comes before the person's of the same name, unless others may have made it", async () => {
  const [home, project] = [temporaryFolder(), temporaryFolder()]
  const places = { home, env: {}, ...trustedFolder }
  const path = writeSkill(join(project, 'nuvro/skills/tidy'))
  const other = writeSkill(join(home, '.nuvro/skills/tidy'), 'name: Sweep\ndescription: Tidies up')
  writeSkill(join(home, '.nuvro/skills/node_modules/hidden'))
  symlinkSync('..', join(home, '.nuvro/skills/tidy/loop'))

  expect(await discoverCursorLocalSkillManifests(places, project)).toEqual([
    { name: 'tidy', path, aliases: ['sweep'], description: 'Tidies up', otherPaths: [other] },
  ])
  const strange = { ...places, isTrusted: async () => false }
  expect(await discoverCursorLocalSkillManifests(strange, project)).toMatchObject([{ path: other }])
  const env = { CURSOR_NUVRO_SKILL_ROOTS: ' /no/such/folder :' }
  expect(await discoverCursorLocalSkillManifests({ ...places, env }, project)).toEqual([])
})

test('a walk ends nine levels down, and when its list is full', async () => {
  const root = temporaryFolder()
  const deepest = writeSkill(join(root, ...'123456789'))
  writeSkill(join(root, ...'1234567890'))
  expect(await walkSkillManifestFiles(root)).toEqual([deepest])
  expect(await walkSkillManifestFiles(root, Array(300).fill(''))).toHaveLength(300)
})

test('the catalog reads a skill by its name, up to 128 KiB, and looks again when asked', async () => {
  const home = temporaryFolder()
  const catalog = createSlashSkillCatalog(folder =>
    discoverCursorLocalSkillManifests({ home, env: {}, ...trustedFolder }, folder),
  )
  expect(await catalog.list(home)).toEqual([])
  const content = ' '.repeat(131_072)
  const path = writeSkill(join(home, 'nuvro/skills/big'), content)
  writeSkill(join(home, 'nuvro/skills/v1.0'))
  expect(await catalog.read(home, 'big')).toEqual({ ok: true, found: false })

  expect(await catalog.list(home, true)).toHaveLength(2)
  expect(await catalog.read(home, 'big')).toEqual({ ok: true, found: true, name: 'big', path, content })
  expect(await catalog.read(home, 'v1.0')).toEqual({ ok: true, found: false })
  writeFileSync(path, `${content} `)
  await expect(catalog.read(home, 'big')).rejects.toThrow('This skill is too large to load.')
})
