import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { signInOf } from '../fakes/backend/tokens'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { sharedApplication, sharedHome, startApplication } from './application'
import type { LaunchOptions } from './launch'
import { temporaryFolder } from './temporaryFolder'

/** A person's actions in a window, and its parts. */
export const person = (page: Page) => ({
  composer: page.getByRole('textbox', { name: 'Message' }),
  chat: page.getByRole('main'),
  list: page.getByRole('navigation', { name: 'Projects and chats' }),
  press: (name: string) => page.getByRole('button', { name }).first().click(),
  async say(words: string) {
    await page.getByRole('textbox', { name: 'Message' }).fill(words)
    await page.keyboard.press('Enter')
    // On their way to anything else, people press other keys. A test can be there at once, where a second Enter does nothing.
    await page.keyboard.press('Shift')
  },
  reads: (words: string) => page.getByRole('main').getByText(words, { exact: true }).waitFor(),
})

/** Presses a button in a question that has a window of its own, and waits until that has gone. */
export async function answerQuestion(question: Page, name: string): Promise<void> {
  async function press() {
    const closed = question.waitForEvent('close', { timeout: 15_000 })
    // The window often closes before the browser could confirm the click.
    question
      .getByRole('button', { name, exact: true })
      .click()
      .catch(() => {})
    await closed
  }
  // Once in thousands of times, a busy browser does nothing with the protocol's click. A person would click again, too.
  await press().catch(press)
}

/** The application with one empty project, ready for the first message. */
export async function openVineyard({ env }: Pick<LaunchOptions, 'env'>) {
  const app = await startApplication({ env: { ...env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() } })
  await person(app.page).press('Add a folder')
  await person(app.page).composer.waitFor()
  return app
}

let shared: ReturnType<typeof layVineyard> | undefined

/**
 * A new chat with a stand-in for Claude or Codex. All these chats of a test file share one application with one
 * project: a test leaves nothing running in it. Codex comes last, since the picker then calls Claude something else.
 */
export async function newChat(engine: 'Claude' | 'Codex') {
  const isFirst = !shared
  shared ??= layVineyard()
  const app = await sharedApplication(shared)
  const { composer, press } = person(app.page)
  await press(isFirst ? 'Add a folder' : 'New chat')
  await composer.waitFor()
  await press('Engine')
  await app.page.getByRole('menuitemradio', { name: engine, exact: true }).click()
  return { ...app, claude: shared.claude }
}

function layVineyard() {
  const home = sharedHome()
  const [claude, codex] = [fakeClaude(sharedHome()), fakeCodex(sharedHome())]
  const project = join(sharedHome(), 'vineyard')
  mkdirSync(project)
  return { home, claude, env: { ...claude.env, ...codex.env, TARQUEN_FAKE_PICK_DIRECTORY: project } }
}

export function vineyard(): string {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  return folder
}

/** The home folder of Ann, who has signed in. */
export function signedInHome(): string {
  const home = temporaryFolder()
  mkdirSync(join(home, '.nuvro'))
  writeFileSync(join(home, '.nuvro/credentials.json'), JSON.stringify(signInOf('ann')))
  return home
}
