import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { fakeNuvro, fakeNuvroBin } from '../../../../test/fakes/nuvro/fakeNuvro'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../../test/support/trustedFolder'
import { createNuvroCli } from '../../productCli/nuvroCli'
import { safeProjectFolderName } from './projectFolders'
import { createProjectSetup } from './projectSetup'

/** The setup of projects with the stand-in for the command-line tool, and an empty folder to set up. */
function setupAtWork(more: NodeJS.ProcessEnv = {}, initTimeoutMs?: number) {
  const home = temporaryFolder()
  const nuvro = fakeNuvro()
  const env = { PATH: process.env.PATH, ...nuvro.env, ...more }
  const settings = { nuvroCliCheckout: '' }
  const nuvroCli = createNuvroCli({
    home,
    env,
    settings,
    appFolder: home,
    findNodeBinaryAsync: async () => process.execPath,
    folderTrust: trustedFolder,
  })
  const setup = createProjectSetup({ home, env, settings, version: '1.2.3', nuvroCli, initTimeoutMs })
  return { ...setup, nuvro, folder: temporaryFolder() }
}

const skeleton = [
  'nuvro/nuvro.md',
  'nuvro/PERSONA.md',
  'nuvro/MAP.md',
  'nuvro/TODO.md',
  'nuvro/lessons.md',
  'nuvro/team/README.md',
  'nuvro/wiki/README.md',
  'nuvro/logs/README.md',
  '.nuvro/state/tasks.projection.json',
]

test('a person sets up a folder, and the tool draws its map', async () => {
  const { installNuvroProjectSetup, projectNuvroSetupStatus, nuvro, folder } = setupAtWork()
  expect(await projectNuvroSetupStatus(folder)).toMatchObject({ ok: true, status: 'missing' })
  expect(await installNuvroProjectSetup(folder)).toEqual({
    ok: true,
    status: 'present',
    projectPath: folder,
    nuvroPath: join(folder, 'nuvro'),
    setupVersion: 'desktop-1.2.3-project-setup-v1',
    installed: true,
    mode: 'cli',
    createdFiles: [join(folder, '.nuvro/state/tasks.projection.json')],
  })
  expect(nuvro.calls()).toMatchObject([
    {
      args: ['init', '--yes', '--minimal', '--with-adapters', '--with-skills'],
      cwd: folder,
      env: { NUVRO_NO_INTERACTIVE: '1', NUVRO_SKIP_UPDATE_CHECK: '1' },
    },
  ])
  expect(await installNuvroProjectSetup(folder)).toMatchObject({
    installed: false,
    reason: 'already_present',
    createdFiles: [],
  })
})

test.each([['refuses'], ['does nothing'], ['hangs']] as const)(
  'a tool that %s leaves the person with a prepared project all the same',
  async failure => {
    const { installNuvroProjectSetup, nuvro, folder } = setupAtWork({}, 1000)
    nuvro.fail({ init: failure })
    const { createdFiles = [], ...installed } = await installNuvroProjectSetup(folder)
    expect(installed).toMatchObject({ ok: true, status: 'present', installed: true, mode: 'skeleton' })
    expect(createdFiles.map(file => relative(folder, file))).toEqual(skeleton)
    expect(readFileSync(createdFiles[0]!, 'utf8')).toContain('Version: desktop-1.2.3-project-setup-v1')
  },
)

test('the tool may be named by its folder; a wrong name means none', async () => {
  const byFolder = setupAtWork({ TARQUEN_NUVRO_BIN: join(fakeNuvroBin, '..') })
  expect(await byFolder.installNuvroProjectSetup(byFolder.folder)).toMatchObject({ mode: 'cli' })
  const wrong = setupAtWork({ TARQUEN_NUVRO_BIN: '/no/such/tool' })
  expect(await wrong.installNuvroProjectSetup(wrong.folder)).toMatchObject({ mode: 'skeleton' })
  expect(wrong.nuvro.calls()).toEqual([])
})

test('filling in a skeleton starts no program and leaves everything that is there', async () => {
  const { ensureBundledNuvroProjectSetup: fillIn, nuvro, folder } = setupAtWork()
  mkdirSync(join(folder, 'nuvro'))
  writeFileSync(join(folder, 'nuvro/MAP.md'), 'my own map')
  const twice = await Promise.all([fillIn(folder), fillIn(folder)])
  const created = twice.flatMap(({ createdFiles = [] }) => createdFiles.map(file => relative(folder, file)))
  expect(created.sort()).toEqual(skeleton.filter(file => file !== 'nuvro/MAP.md').sort())
  expect(readFileSync(join(folder, 'nuvro/MAP.md'), 'utf8')).toBe('my own map')
  expect(nuvro.calls()).toEqual([])

  const file = join(folder, 'file')
  writeFileSync(file, '')
  await expect(fillIn(file)).rejects.toThrow(
    `Could not initialize Nuvro in ${file}: project path is not an existing directory`,
  )
})

test('a folder with notes that are kept elsewhere becomes a project, and those notes stay as they are', async () => {
  const { ensureBundledNuvroProjectSetup: fillIn, folder } = setupAtWork()
  const elsewhere = temporaryFolder()
  mkdirSync(join(folder, 'nuvro'))
  symlinkSync(elsewhere, join(folder, 'nuvro/wiki'))
  expect(await fillIn(folder)).toMatchObject({ ok: true, installed: true })
  expect(existsSync(join(folder, 'nuvro/MAP.md'))).toBe(true)
  expect(readdirSync(elsewhere)).toEqual([])
})

test('a folder whose place is taken by a file is refused', async () => {
  const { installNuvroProjectSetup, folder } = setupAtWork()
  writeFileSync(join(folder, 'nuvro'), '')
  const reason = 'nuvro exists but is not a directory'
  expect(await installNuvroProjectSetup(folder)).toMatchObject({ ok: false, installed: false, reason })
})

test('a new project gets a folder, which has to be new', async () => {
  const { createNuvroProjectAtPath, folder } = setupAtWork()
  const projectPath = join(folder, 'Tea Coffee')
  const created = { ok: true, status: 'present', projectPath }
  expect(await createNuvroProjectAtPath(projectPath)).toMatchObject(created)
  expect(await createNuvroProjectAtPath(projectPath)).toMatchObject({ ok: false, status: 'exists' })
  const orphan = await createNuvroProjectAtPath(join(folder, 'no/such/Tea'))
  expect(orphan).toMatchObject({ ok: false, error: 'parent directory does not exist' })
  expect(existsSync(join(folder, 'no'))).toBe(false)
})

test('preparing a folder tells what was needed', async () => {
  const { ensureNuvroProjectAtPath, folder } = setupAtWork()
  const project = join(folder, 'project')
  writeFileSync(join(folder, 'file'), '')
  expect(await ensureNuvroProjectAtPath(project)).toMatchObject({ ok: true, status: 'created' })
  expect(await ensureNuvroProjectAtPath(project)).toMatchObject({ ok: true, status: 'present' })
  expect(await ensureNuvroProjectAtPath(folder)).toMatchObject({ ok: true, status: 'installed' })
  expect(await ensureNuvroProjectAtPath(join(folder, 'file'))).toMatchObject({
    ok: false,
    error: 'project path exists but is not a directory',
  })
})

test.each([
  ['', 'Nuvro Project'],
  ['..', 'Nuvro Project'],
  ['?*', 'Nuvro Project'],
  ['x'.repeat(100), 'x'.repeat(80)],
])('the name "%s" gives the folder "%s"', (name, folder) => {
  expect(safeProjectFolderName(name)).toBe(folder)
})
