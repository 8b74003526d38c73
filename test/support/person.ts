import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { signInOf } from '../fakes/backend/tokens'
import { startApplication } from './application'
import type { LaunchOptions } from './launch'
import { temporaryFolder } from './temporaryFolder'

/** What a person does in a window, and what they read there. */
export const person = (page: Page) => ({
  composer: page.getByRole('textbox', { name: 'Message' }),
  chat: page.getByRole('main'),
  list: page.getByRole('navigation', { name: 'Projects and chats' }),
  press: (name: string) => page.getByRole('button', { name }).first().click(),
  async say(words: string) {
    await page.getByRole('textbox', { name: 'Message' }).fill(words)
    await page.keyboard.press('Enter')
  },
  reads: (words: string) => page.getByRole('main').getByText(words, { exact: true }).waitFor(),
})

/** The application with one empty project, ready for the first message. */
export async function openVineyard({ env }: Pick<LaunchOptions, 'env'>) {
  const app = await startApplication({ env: { ...env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() } })
  await person(app.page).press('Add a folder')
  await person(app.page).composer.waitFor()
  return app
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
