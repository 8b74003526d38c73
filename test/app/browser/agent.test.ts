/** An engine's tools in the running application, reached with the protocol's public client and from a shell. */
import { execFile } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { APPLICATION_ORIGIN } from '../../../shell/addresses'
import { connectToolServer, toolServerOf } from '../../fakes/acp/toolClient.js'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { startFakeSite } from '../../fakes/site'
import { hostOf } from '../../support/connect'
import { openVineyard, person } from '../../support/person'

const NO_PAGE = 'Nothing is open in the Nuvro browser yet. Open a page with browser_open first.'
const PLACE_ORDER = 'This looks like a Place order button. Ask the person first.'
const PASSWORD = 'That is a password field. Ask the person to type it themselves.'
const slow = { timeout: 240_000 }

/** After a first turn, the test uses the tools that this turn's engine was given. */
async function engineAtWork(env = {}) {
  const [site, claude] = [await startFakeSite(), fakeClaude()]
  onTestFinished(site.close)
  const app = await openVineyard({ env: { ...claude.env, ...env } })
  await person(app.page).say('Hello')
  await person(app.page).reads('You said: Hello')
  const server = toolServerOf(claude.calls().findLast(({ message }) => message)!.args)
  const tools = await connectToolServer(server)
  onTestFinished(() => tools.close())

  async function call(name: string, args: Record<string, unknown>, isError: true | undefined) {
    const result = await tools.callTool({ name, arguments: args })
    const [item] = result.content as { text: string; data: string }[]
    expect(result.isError, `${name}: ${item?.text}`).toBe(isError)
    return item!.text ?? item!.data
  }
  return {
    app,
    site: site.url,
    server,
    tools,
    use: (name: string, args = {}) => call(name, args, undefined),
    refusal: (name: string, args = {}) => call(name, args, true),
  }
}

const widthOf = (png: string) => Buffer.from(png, 'base64').readUInt32BE(16)

test(
  'an engine works in the browser beside the chat, up to where the person has to decide',
  slow,
  async () => {
    const { app, site, server, tools, use, refusal } = await engineAtWork()
    const { say, reads, composer } = person(app.page)
    const pane = app.page.getByRole('region', { name: 'Browser pane' })
    expect((await tools.listTools()).tools).toHaveLength(22)
    expect(await refusal('browser_read')).toBe(NO_PAGE)

    // The pane opens by itself, and the person goes on typing.
    await say(`browses ${site}`)
    await reads('I opened it. Page: Seed library')
    await pane.getByRole('button', { name: 'Seed library', pressed: true }).waitFor()
    expect(await composer.evaluate(field => field.matches(':focus'))).toBe(true)
    expect(await use('browser_click', { ref: 1 })).toContain('Sow in February.')
    expect(await use('browser_back')).toContain('Page: Seed library')
    expect(await use('browser_forward')).toContain('Page: Broad beans')
    expect(await refusal('browser_forward')).toBe('There is no next page.')

    const basket = await use('browser_open', { url: `${site}/basket` })
    expect(basket.split('\n').filter(line => line.startsWith('['))).toEqual([
      '[1] field (text): Search = "old"',
      '[2] field (text): Street',
      '[3] field (password): Password field',
      '[4] field (select): Colour = "Light blue" (options: "Light blue" | "Blue")',
      '[5] checkbox: Gift = "unchecked"',
      '[6] button: Place order',
      '[7] button: Place order',
      '[8] button: Help',
      '[f1.1] field (text): Note',
      '[f1.2] button: Wrap',
      '[f2] frame: (unreadable frame)',
      '[s1.1] button: Buy',
    ])
    expect(await use('browser_type', { ref: 2, text: 'Lane 1' })).toContain('Street = "Lane 1"')
    expect(await refusal('browser_press', { key: 'Enter' })).toBe(PLACE_ORDER)
    // An element that can't take the focus is no way around the gates.
    expect(await refusal('browser_type', { ref: 8, text: '', submit: true })).toBe(PLACE_ORDER)
    await use('browser_press', { key: 'Tab' })
    expect(await refusal('browser_type', { ref: 8, text: 'guess' })).toBe(PASSWORD)
    const shop = app.page
      .context()
      .pages()
      .find(page => page.url().endsWith('/basket'))!
    await shop.evaluate(`document.querySelector('div').shadowRoot.firstChild.focus()`)
    for (const [name, args, sentence] of [
      ['browser_press', { key: 'Space' }, 'This looks like a Buy button.'],
      ['browser_click', { ref: 7 }, PLACE_ORDER],
      ['browser_type', { ref: 2, text: 'x', submit: true }, PLACE_ORDER],
      ['browser_type', { ref: 5, text: '', submit: true }, PLACE_ORDER],
      ['browser_eval', { ref: 6, expr: 'el.click()' }, PLACE_ORDER],
      ['browser_eval', { expr: 'document.forms[1].submit()' }, 'An expression can only read.'],
      ['browser_type', { ref: 3, text: 'guess' }, PASSWORD],
      ['browser_type', { ref: 4, text: 'red' }, 'No matching option'],
      ['browser_eval', { expr: 'document.Cookie' }, "That reads data Nuvro won't touch."],
      ['browser_eval', { expr: 'nothing.here' }, 'nothing is not defined'],
      ['browser_click', { ref: 99 }, 'No element 99 on this page.'],
      ['browser_click', { ref: 'f1' }, 'ref must be an element number'],
      ['browser_wait', { selector: '>>', timeout_ms: 1 }, 'Timed out waiting for the page.'],
      ['browser_open', { url: '/etc/hosts' }, 'Only http and https addresses can be opened.'],
      ['browser_ask_login', { tab_id: 999 }, 'That tab is gone.'],
      ['team_handoff', { to: 'ada', ask: 'Weed.' }, 'There is no teammate called ada'],
    ] as const)
      expect(await refusal(name, args)).toContain(sentence)
    expect(await use('browser_eval', { expr: '[...document.forms[1]].map(field => field.value)' })).toContain(
      '["Lane 1","",',
    )
    expect(await use('browser_eval', { expr: 'ordered' })).toBe('false')
    expect(await use('browser_eval', { ref: 2, expr: 'el.ariaLabel' })).toBe('"Street"')

    expect(await use('browser_type', { ref: 4, text: 'blue' })).toContain('Colour = "Blue"')
    expect(await use('browser_type', { ref: 'f1.1', text: 'For Ada' })).toContain('Note = "For Ada"')
    expect(await use('browser_click', { ref: 'f1.2' })).toContain('[f1.2] button: Wrapped')
    await use('browser_hover', { ref: 8 })
    await use('browser_wait', { text: 'Hovered' })
    expect(widthOf(await use('browser_screenshot'))).toBeGreaterThan(100)
    expect(await use('browser_type', { ref: 1, text: 'new', submit: true })).toContain(`${site}/kale?q=new\n`)

    // Numbers don't outlive their document.
    await app.page
      .context()
      .pages()
      .find(page => page.url().includes('q=new'))!
      .reload()
    expect(await refusal('browser_click', { ref: 1 })).toContain('The page changed since you last read it.')

    const index = await use('browser_open', { url: `${site}/index`, new_tab: true })
    expect(index).toMatch(/\[150] link: Seed 150\n\(1850 more not listed.*\(text cut off/s)
    expect(await use('browser_find', { text: 'SEED 1999' })).toMatch(/number\):\n\[1999] link: Seed 1999$/)
    expect(await use('browser_scroll', { direction: 'down' })).toMatch(/Scroll: [1-9]\d* of/)
    const tab_id = Number(/\[tab 1 id=(\d+)] Kale/.exec(index)?.[1])
    expect(await use('browser_read', { tab_id })).toMatch(/^Page: Kale.*\[tab 2 id=\d+ \*]/s)
    expect(await use('browser_close_tab', { tab_id })).toBe('Tab closed.')

    // Neither the make of a form nor its "show" button is a way around the gates.
    await use('browser_open', { url: `${site}/till` })
    expect(await use('browser_click', { ref: 4 })).not.toMatch(/hunter2|4242"/)
    for (const [name, args, sentence] of [
      ['browser_type', { ref: 1, text: 'Bath', submit: true }, 'This looks like a Buy button.'],
      ['browser_click', { ref: 2 }, 'This looks like a Buy button.'],
      ['browser_type', { ref: 3, text: 'guess' }, PASSWORD],
      ['browser_eval', { expr: 'btoa(word.value)' }, 'This page holds a password or card details'],
      ['browser_open', { url: APPLICATION_ORIGIN }, 'Only http and https addresses can be opened.'],
    ] as const)
      expect(await refusal(name, args)).toContain(sentence)
    expect(await use('browser_click', { ref: 6 })).toContain('Page: Till')

    await use('browser_open', { url: site })
    expect(await refusal('browser_ask_login')).toContain('does not show a sign-in form')
    await use('browser_open', { url: `${site}/login` })
    const beside = await use('browser_open', { url: site, new_tab: true })
    await pane.getByRole('button', { name: 'Hide browser' }).click()
    await composer.focus()
    const signedIn = use('browser_ask_login', {
      reason: 'To see your loans.',
      tab_id: Number(/id=(\d+)] Members/.exec(beside)?.[1]),
    })
    const bar = pane.getByRole('alert').filter({ hasText: 'To see your loans.' })
    await bar.waitFor()
    expect(await composer.evaluate(field => field.matches(':focus'))).toBe(true)
    await app.page.reload()
    await bar.waitFor()
    expect(await refusal('browser_click', { ref: 2 })).toContain('That tab is waiting for sign-in.')
    expect(await use('browser_read')).toContain('Page: Members')
    await bar.getByRole('button', { name: 'Done' }).click()
    expect(await signedIn).toBe('logged_in: true')
    await bar.waitFor({ state: 'detached' })

    expect(JSON.parse(await use('interface_set', { engine: 'this', font: 'serif' })).ok).toBe(true)
    expect(JSON.parse(await use('interface_get')).spec.engines.claude.font).toBe('serif')

    const env = Object.fromEntries(server.env.map(({ name, value }) => [name, value]))
    const cli = join(dirname(server.args[0]!), 'browser-cli.js')
    const shell = (...words: string[]) =>
      new Promise(done =>
        execFile(server.command, [cli, ...words], { env }, (error, out, err) =>
          done([error?.code ?? 0, out, err]),
        ),
      )
    expect(await shell('open', site)).toEqual([
      0,
      expect.stringContaining(`Page: Seed library\nAddress: ${site}/\n`),
      '',
    ])
    expect(await shell('click', 'f1.3')).toEqual([1, '', 'Usage: browser click <number>\n'])
    await use('browser_click', { ref: 3 })
    await expect.poll(() => use('browser_downloads')).toMatch(/^Downloads \(1\):\n.*catalogue\.csv — /)

    const tokenFile = env.NUVRO_BROWSER_TOKEN_FILE!
    expect(statSync(tokenFile).mode & 0o777).toBe(0o600)
    expect(JSON.stringify(server)).not.toContain(readFileSync(tokenFile, 'utf8'))
    expect(JSON.stringify(app.telemetry('browser_agent_tool'))).not.toContain(site)
    await app.quit()
    expect(existsSync(tokenFile)).toBe(false)
    expect(await refusal('browser_read')).toContain('The Nuvro browser is not reachable')
  },
)

test('with every window closed, an engine browses in one that nobody sees', slow, async () => {
  const { app, site, use, refusal } = await engineAtWork(fakeMac().env)
  // Without a listener, the test's own connection to the browser would let the window close.
  hostOf(app.page).on('dialog', () => {})
  // As the person does: on a Mac, a window that only vanishes takes the application along.
  app.pressKey('alt+F4')
  await expect.poll(() => app.windows(), { timeout: 30_000 }).toEqual([])
  expect(await refusal('browser_read')).toBe(NO_PAGE)

  await use('browser_open', { url: site })
  await use('browser_click', { ref: 4 })
  await use('browser_wait', { text: 'Not allowed' })
  await use('browser_click', { ref: 2 })
  expect(await use('browser_wait', { text: 'Frost' })).toContain('Page: Kale')
  await use('browser_open', { url: `${site}/basket` })
  expect(await use('browser_type', { ref: 1, text: 'new', submit: true })).toContain('/kale?q=new')
  expect(widthOf(await use('browser_screenshot'))).toBe(1024)
  expect(await refusal('browser_ask_login')).toBe("Sign-in needs the app's browser window open.")
  expect(app.windows()).toEqual([])
})
