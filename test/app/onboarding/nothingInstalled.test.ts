import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { signInCode } from '../../fakes/backend/routes/account'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeDesktop } from '../../fakes/desktop'
import { startApplication } from '../../support/application'
import { hasRealEngine } from '../../support/hasRealEngine'
import { person } from '../../support/person'
import { temporaryFolder } from '../../support/temporaryFolder'

test.skipIf(hasRealEngine)(
  'a newcomer without an engine looks around, and is answered from the cloud',
  async () => {
    const backend = await startFakeBackend()
    onTestFinished(backend.close)
    const desktop = fakeDesktop()
    const { page } = await startApplication({
      env: {
        ...desktop.env,
        TARQUEN_BACKEND_URL: backend.url,
        TARQUEN_APP_URL: backend.url,
        TARQUEN_NUVRO2_BACKEND_URL: asCloud(backend.url),
        TARQUEN_FAKE_CREATE_PROJECT_PATH: join(temporaryFolder(), 'cellar'),
      },
    })
    const { chat, composer, press, reads, say } = person(page)
    await page.getByRole('textbox', { name: 'Your answer' }).fill('Ann')
    await page.keyboard.press('Enter')
    await chat.getByText('No engine is ready').waitFor()
    await chat.getByRole('button', { name: 'Sign in' }).waitFor()
    await press('I lead a team')
    await reads('Step 3 of 3')
    await chat.getByText('No engine is ready').waitFor({ state: 'detached' })
    await say('Plan the harvest')
    await press('Skip')
    await press('Look around')
    await reads('What’s next in Nuvro?')

    // Keys that a dialog lets fall are not for the chat behind it.
    await press('Add project')
    await page.getByRole('dialog').getByRole('textbox').blur()
    await page.keyboard.type('cellar')
    expect(await page.locator('textarea').inputValue()).toBe('')
    await press('New project…')
    await reads('What do you want it to become?')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await page.keyboard.type('A cellar book')
    expect(await composer.inputValue()).toBe('A cellar book')

    await press('Add project')
    await page.getByRole('dialog').getByRole('button', { name: 'Sign in' }).click()
    await press('Continue in your browser')
    await expect.poll(desktop.opened).toHaveLength(1)
    const code = signInCode(new URL(desktop.opened()[0]!).searchParams.get('state')!)
    await page.getByRole('textbox', { name: 'Sign-in code' }).fill(code)
    await page.keyboard.press('Enter')
    await reads('You said: Plan the harvest')
  },
)
