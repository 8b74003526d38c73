import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serveInstallScript } from '../fakes/installScript'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { startApplication } from '../support/application'
import { answerQuestion } from '../support/person'
import { temporaryFolder } from '../support/temporaryFolder'

const skeleton = ['nuvro/nuvro.md', '.nuvro/state/tasks.projection.json']
const partsOf = (folder: string) => skeleton.filter(file => existsSync(join(folder, file)))

test('the first window waits for no tool, and projects work without one', async () => {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  const nuvro = fakeNuvro()
  nuvro.fail({ '--version': 'hangs', init: 'hangs' })
  // The feed asks what the tool can do for a new project, and nothing waits for that.
  nuvro.answer({ 'feed talk --help': { prints: '' } })
  const { inPage, home } = await startApplication({
    env: { ...nuvro.env, TARQUEN_FAKE_PICK_DIRECTORY: folder },
  })
  const { cwd } = await inPage(tarquen => tarquen.getConfig())
  expect(cwd).toBe(join(home, '.tarquen/workspaces/_scratch'))
  expect(partsOf(join(home, '.tarquen'))).toEqual(skeleton)
  await inPage(tarquen => tarquen.addProject())
  expect(partsOf(folder)).toEqual(skeleton)
  expect(nuvro.calls().filter(({ args }) => args[0] !== 'feed')).toEqual([])

  const setUpAnew = () => {
    for (const part of ['nuvro', '.nuvro']) rmSync(join(folder, part), { recursive: true })
    return inPage((tarquen, path) => tarquen.installProjectNuvroSetup(path), folder)
  }
  nuvro.fail({ init: 'refuses' })
  expect(await setUpAnew()).toMatchObject({ ok: true, mode: 'skeleton' })
  expect(partsOf(folder)).toEqual(skeleton)
  nuvro.fail({})
  expect(await setUpAnew()).toMatchObject({ ok: true, mode: 'cli' })
  expect(partsOf(folder)).toEqual(skeleton)
})

test('an install script that is not the expected one never runs, also when the person agrees', async () => {
  const { url, env } = await serveInstallScript('touch "$HOME/ran"')
  const app = await startApplication({
    env: { ...env, TARQUEN_CODEX_INSTALL_URL: url, TARQUEN_CODEX_INSTALL_SHA256: '0'.repeat(64) },
  })
  const installed = app.inPage(tarquen =>
    tarquen.installBootstrapTool('codex', {
      confirmed: true,
      source: 'setup-computer-installer',
      tool: 'codex',
      issuedAt: Date.now(),
    }),
  )
  const question = await app.otherWindow('Allow Nuvro action?')
  await question.getByText('Allow installing codex?').waitFor()
  await answerQuestion(question, 'Allow once')
  expect(await installed).toMatchObject({ ok: false, output: expect.stringContaining('did NOT match') })
  expect(existsSync(join(app.home, 'ran'))).toBe(false)
})
