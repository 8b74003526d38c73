import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { processesOf } from '../../support/launch'
import { openVineyard, person } from '../../support/person'

/** The browser itself, and not what it has started. */
const isBrowser = ({ command }: { command: string }) =>
  command.includes('chrom') && !command.includes('--type=') && !command.includes('crashpad')

test('what waits and what is half written outlasts a kill of the browser', async () => {
  const claude = fakeClaude()
  const before = await openVineyard(claude)
  const writer = person(before.page)
  const [project] = await before.inPage(tarquen => tarquen.listProjects())
  writeFileSync(join(project!.path!, 'cellar.txt'), 'barrels')
  for (const name of ['Show project files', 'cellar.txt', 'Edit']) await writer.press(name)
  await before.page.keyboard.type('Forty ')

  await writer.say('works on it')
  await writer.chat.getByText('So it went and went').waitFor()
  // A page hands its reply over a few times a second.
  const handedOver = () => before.inPage(async tarquen => JSON.stringify(await tarquen.takeCutOffTurns()))
  await expect.poll(handedOver).toContain('So it went and went')
  await writer.say('And then?')
  await before.page.getByRole('region', { name: 'Queued messages' }).getByText('And then?').waitFor()
  await writer.composer.pressSequentially('Half a thought')
  for (const { pid } of processesOf(before.home).filter(isBrowser)) process.kill(pid, 'SIGKILL')
  await before.exited

  const app = await startApplication({ home: before.home, env: claude.env })
  const { chat, composer, list, press, reads } = person(app.page)
  await list.getByTitle('Show threads').click()
  await list.getByText('works on it').click()
  await chat.getByText('So it went and went').waitFor()
  await app.page.reload()
  await expect.poll(() => composer.inputValue()).toBe('Half a thought')
  await press('Send now')
  await reads('You said: And then?')
  expect(await composer.inputValue()).toBe('Half a thought')
  for (const name of ['Show project files', 'cellar.txt']) await press(name)
  const editor = app.page.getByRole('textbox', { name: 'File text' })
  await expect.poll(() => editor.inputValue()).toBe('Forty barrels')
})
