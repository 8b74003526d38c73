import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startApplication } from '../../support/application'
import { hasRealEngine } from '../../support/hasRealEngine'
import { openVineyard, person, signedInHome } from '../../support/person'
import { temporaryFolder } from '../../support/temporaryFolder'

test.skipIf(hasRealEngine)('whoever has only Codex is answered by it', async () => {
  const { page } = await openVineyard({ env: fakeCodex().env })
  const { chat, press, reads, say } = person(page)
  await chat.getByText('pick Codex below').waitFor()
  await say('Will it rain?')
  await reads('You said: Will it rain?')
  await press('New chat')
  await say('And tomorrow?')
  await reads('You said: And tomorrow?')
})

test.skipIf(hasRealEngine)(
  'so are those who have signed in to Nuvro and begin with a new project',
  async () => {
    const project = join(temporaryFolder(), 'cellar')
    const { page } = await startApplication({
      home: signedInHome(),
      env: { ...fakeCodex().env, TARQUEN_FAKE_CREATE_PROJECT_PATH: project },
    })
    const { chat, press, reads, say } = person(page)
    await press('Find or create a project')
    await press('New project…')
    await reads('What do you want it to become?')
    await chat.getByText('pick Codex below').waitFor()
    await say('A cellar book')
    await reads('You said: A cellar book')
  },
)

test.skipIf(hasRealEngine)('whoever has not signed in to their engine is led there', async () => {
  const codex = join(temporaryFolder(), 'codex')
  const script = '#!/bin/sh\n[ "$1 $2" != "login status" ] || { echo Not logged in; exit 1; }\n'
  writeFileSync(codex, script, { mode: 0o755 })
  const { page } = await openVineyard({ env: { TARQUEN_CODEX_BIN: codex } })
  const { chat, press } = person(page)
  await chat.getByText('or to Codex in the settings').waitFor()
  await press('Open settings')
  await page.getByRole('group', { name: 'Codex' }).getByRole('button', { name: 'Sign in' }).waitFor()
})
