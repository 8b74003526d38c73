import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { fakeAcp } from '../../../fakes/acp/fakeAcp'
import { fakeClaude } from '../../../fakes/claude/fakeClaude'
import { openVineyard, person } from '../../../support/person'
import { takeScreenshots } from '../../../support/screenshots'

const TARQUEN_GROK_BIN = fileURLToPath(new URL('../../../fakes/grok/grok.js', import.meta.url))

test('one chat goes from engine to engine, and a quit leaves none of them running', async () => {
  const agents = fakeAcp()
  const { page, telemetry } = await openVineyard({
    env: { ...fakeClaude().env, ...agents.env, TARQUEN_GROK_BIN },
  })
  const { chat, press, reads, say } = person(page)
  async function choose(engine: string) {
    await press('Engine:')
    await page.getByRole('menuitemradio', { name: engine, exact: true }).click()
    await page.getByRole('button', { name: `Engine: ${engine}` }).waitFor()
  }

  await choose('Antigravity')
  await say('works')
  await reads('There is one file.')
  await say('asks')
  await reads('Answered: cancelled')
  await press('Declined 1 thing')
  await chat.getByText('Antigravity permission request cancelled').waitFor()
  await takeScreenshots(page, 'acp-chat')
  await say('does not listen')
  await chat.getByText('Working with').waitFor()
  await press('Stop')
  await say('Still there?')
  await reads('You said: Still there?')
  expect(agents.calls('session/load')).toHaveLength(1)
  expect(await chat.innerText()).not.toContain('long ago')
  await expect
    .poll(() => telemetry('acp_force_stopped'))
    .toMatchObject([{ backend: 'antigravity', reason: 'stop' }])

  for (const engine of ['Claude Code', 'Devin', 'Grok']) {
    await choose(engine)
    await say(`Hello ${engine}`)
    await chat.getByText(new RegExp(`^You said: .*Hello ${engine}`, 's')).waitFor()
  }
  const backends = () => [...new Set(telemetry('turn_start').map(({ backend }) => backend))]
  await expect.poll(backends).toEqual(['antigravity', 'claude-acp', 'devin', 'grok'])
  await press('Engine:')
  await takeScreenshots(page, 'acp-picker')
})
