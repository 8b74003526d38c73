/** What a person and their agent share beside a chat: the project's Whiteboard, and an app in its pane. */
import { exec } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { connectToolServer, toolServerOf } from '../../fakes/acp/toolClient.js'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakePindrell } from '../../fakes/pindrell/fakePindrell'
import { startHostedBoardSite } from '../../fakes/pindrell/hostedSite'
import { startApplication } from '../../support/application'
import { answerQuestion, openVineyard, person, signedInHome, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

const slow = { timeout: 180_000 }
const patient = { timeout: 30_000 }

const lastTurnOf = (claude: ReturnType<typeof fakeClaude>) =>
  claude.calls().findLast(({ message }) => message)!

test('a person and their agent draw on one board, which leaves with its project', slow, async () => {
  const [home, claude, backend, site] = [
    signedInHome(),
    fakeClaude(),
    await startFakeBackend(),
    await startHostedBoardSite(),
  ]
  onTestFinished(site.close)
  onTestFinished(backend.close)
  const acme = { kind: 'cloud', computerId: 'business:acme', businessId: 'acme', workspaceId: 'acme-main' }
  mkdirSync(join(home, '.tarquen'))
  writeFileSync(
    join(home, '.tarquen/projects.json'),
    JSON.stringify([
      { id: 'vineyard', kind: 'local', name: 'vineyard', path: vineyard(), addedAt: 2 },
      { id: 'acme', name: 'Acme', addedAt: 1, ...acme },
    ]),
  )
  const env = { ...claude.env, ...site.env, ...(await fakePindrell()).env, TARQUEN_BACKEND_URL: backend.url }
  const { page } = await startApplication({ home, env })
  const { say, reads, composer } = person(page)
  const browser = page.getByRole('region', { name: 'Browser pane' })
  const tabsAt = (address: string) =>
    page
      .context()
      .pages()
      .filter(tab => tab.url().includes(address))
  async function openWhiteboard(address: string) {
    await composer.click()
    await composer.press('ControlOrMeta+k')
    await page.getByRole('dialog').getByRole('combobox').fill('Open Whiteboard')
    await page.getByRole('option', { name: 'Open Whiteboard' }).click()
    await browser.waitFor()
    await expect.poll(() => tabsAt(address).length, patient).toBe(1)
    return tabsAt(address)[0]!
  }

  const canvas = await openWhiteboard('projectBoard=1')
  await canvas.getByRole('button', { name: 'Note' }).click()
  await canvas.mouse.click(80, 200)
  await canvas.getByRole('textbox').fill('Merlot')
  await canvas.getByRole('textbox').press('Enter')
  await canvas.getByText('Merlot').waitFor()

  // The board is in sight, so the engine is told how to reach it.
  await composer.click()
  await say('Hello')
  await reads('You said: Hello')
  const client = lastTurnOf(claude)
    .message!.split('\n')
    .find(line => line.startsWith('python3 '))
  const shell = async (words: string) => (await promisify(exec)(`${client} ${words}`)).stdout
  expect(await shell('ink')).toContain('Merlot')
  await shell('draw --text Riesling --at 80,240')
  await canvas.getByText('Riesling').waitFor()
  await page.getByRole('button', { name: 'Browser', exact: true }).click()
  expect(await openWhiteboard('projectBoard=1')).toBe(canvas)

  await page.locator('[data-project-row-id="acme"]').hover()
  await page.getByTitle('New chat in Acme').click()
  await browser.waitFor({ state: 'hidden' })
  const hosted = await openWhiteboard(site.url)
  await hosted.getByText('The board of acme-main').waitFor()
  await hosted.getByTitle('This board saves to Acme').and(hosted.locator('#folder:disabled')).waitFor()
  await hosted.getByText('Another computer').click()
  expect(await hosted.getByText('Changed').count()).toBe(0)
  expect(await hosted.evaluate('typeof tarquen')).toBe('undefined')
  await hosted.goto(`${site.url}canvas`)
  expect(hosted.url()).toBe(site.url)
})

/** Controls that none of our apps has. */
const AWKWARD = `<div style="flex: none">
  <button>Buy now<i hidden>…</i></button> <button>Keep</button> <button>Keep</button>
  <button>Fickle</button> <span style="position: relative"><button>Veiled</button><i style="position: absolute; inset: 0"></i></span>
  <label>Password <input type="password" value="hunter2"></label> <input name="api_key" value="hunter2">
  <p aria-hidden="true">hunter2</p>
  <select aria-label="Grape"><option>Merlot<option disabled>Syrah<option value="r">Riesling</select>
</div>`

test(
  'a person and their agent work the app beside the chat, up to where the person has to decide',
  slow,
  async () => {
    const claude = fakeClaude()
    const { page, otherWindow } = await openVineyard({ env: claude.env })
    const { say, reads } = person(page)
    const pane = page.getByRole('complementary', { name: 'App pane' })

    await say('/app open Divo Redud')
    await reads('Opened Divo Redud beside this chat.')
    await say('click handlers are slow')
    await reads('You said: click handlers are slow')
    const { args, message } = lastTurnOf(claude)
    const [, id] = /pane ID ([\da-f-]{36})/.exec(message!)!
    const tools = await connectToolServer(toolServerOf(args))
    onTestFinished(() => tools.close())
    async function use(action: string, more = {}) {
      const { content } = await tools.callTool({
        name: 'app_panel',
        arguments: { pane: id, action, ...more },
      })
      return (content as { text: string }[])[0]!.text
    }

    await pane
      .locator('[data-app-pane-slug]')
      .evaluate((root, html) => root.insertAdjacentHTML('afterbegin', html), AWKWARD)
    const read = await use('read')
    const refOf = (label: string) => new RegExp(`^(\\S+) button ${label}$`, 'm').exec(read)?.[1]
    expect(read).not.toMatch(/hunter2|password|api_key/i)
    expect(read).toContain(' select Grape [Merlot, Syrah, Riesling]')
    await pane.getByText('Fickle').evaluate(button => button.append(' now'))
    for (const answer of ['Cancel', 'Allow once']) {
      const clicked = use('click', { ref: refOf('Keep') })
      const question = await otherWindow('Allow Nuvro action?')
      expect(await question.getByRole('heading').innerText()).toBe('Press “Keep” in Divo Redud?')
      expect(await question.locator('p').innerText()).toContain(
        'Claude asks for this in the chat “click handlers are slow”.',
      )
      await answerQuestion(question, answer)
      expect(await clicked).toContain(answer === 'Cancel' ? 'The person said no' : 'Clicked Keep.')
    }
    for (const [action, more, answer] of [
      ['click', { ref: 'Keep' }, 'unavailable or ambiguous'],
      ['click', { ref: refOf('Fickle') }, 'This control changed.'],
      ['click', { ref: 'Veiled' }, 'Another surface covers this control.'],
      ['fill', { ref: 'Password', text: 'guess' }, 'unavailable or ambiguous'],
      ['fill', { ref: 'Grape', text: 'Syrah' }, 'Choose one of the listed options.'],
      ['fill', { ref: 'grape', text: 'r' }, 'Filled Grape.'],
      ['open', { app: 'Inbox' }, 'This app needs the whole window.'],
      ['open', { app: 'Nothing' }, 'No app is called “Nothing”.'],
    ] as const)
      expect(await use(action, more)).toContain(answer)
    expect(await pane.getByLabel('Grape').inputValue()).toBe('r')
    await use('open', { app: 'Clock' })
    await use('click', { ref: 'Timers' })
    await pane.getByRole('tab', { name: 'Timers', selected: true }).waitFor()

    // This copy has no board server.
    await page.keyboard.press('ControlOrMeta+k')
    await page.getByRole('dialog').getByRole('combobox').fill('Open Whiteboard')
    await page.getByRole('option', { name: 'Open Whiteboard' }).click()
    await page.getByRole('dialog').getByText('Whiteboard needs its board server').waitFor()
    await takeScreenshots(page, 'whiteboard-missing')
    expect(await use('click', { ref: refOf('Keep') })).toContain('unavailable')

    await page.reload()
    expect(await use('read')).toContain('no longer attached')
  },
)
