import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Bridge } from '../../../bridge/page'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { fakeMembers } from '../../support/fakeMembers'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a person focuses and meditates, sets alarms and timers, and keeps an idea', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const { page, pressKey } = await startApplication({ home, env: { ...fakeMac().env, ...fakeNuvro().env } })
  const view = page.getByRole('main')
  const button = (name: string) => view.getByRole('button', { name, exact: true })
  const press = (name: string) => button(name).click()
  const reads = (text: string | RegExp) => view.getByText(text, { exact: true }).first().waitFor()
  async function open(slug: string) {
    await press('← All apps')
    await view.locator(`[data-app-card="${slug}"]`).click()
  }
  async function type(label: string, text: string) {
    await view.getByLabel(label, { exact: true }).fill(text)
    await page.keyboard.press('Enter')
  }

  // The shortcut of the menu-bar item is taken a moment after the first paint.
  await expect
    .poll(
      () => {
        pressKey('ctrl+alt+9')
        return view.locator('[data-divuved]').count()
      },
      { interval: 1000, timeout: 60_000 },
    )
    .toBe(1)
  await reads(/Synced just now/)
  await takeScreenshots(page, '99-doors')
  await press('Focus')
  await takeScreenshots(page, '99-lengths')
  await page.keyboard.press('Enter')
  // Until the first second has gone, Space would count as the second stroke of a double press.
  await reads(/^24:\d\d$/)
  await takeScreenshots(page, '99-focus')
  await page.keyboard.press('Space')
  await reads('Paused')
  await press('Stop')
  await type('Note', 'Doorbell')
  await reads('Focus 25 ended early.')
  await takeScreenshots(page, '99-finish')

  await press('Meditate')
  await takeScreenshots(page, '99-orbs')
  // In one go, so that no load lets the glide end in between.
  await button('30 minutes, Deep').evaluate(orb => {
    orb.click()
    return Promise.resolve().then(() => orb.closest('fieldset')?.querySelector('.ui-button')?.click())
  })
  await press('Meditate')
  await press('10 minutes, Reset')
  await reads('Meditate 10')
  await reads('Out')
  await takeScreenshots(page, '99-meditate')
  await press('Pause')
  await press('Stop')
  await takeScreenshots(page, '99-stop')
  const log = readFileSync(join(home, '.nuvro/99/sessions.jsonl'), 'utf8')
  expect(log.match(/"planned_min":\d+(?=.*"mac")|Doorbell/g)).toEqual([
    '"planned_min":25',
    'Doorbell',
    '"planned_min":10',
  ])

  await open('clock')
  await reads('Water the seedlings')
  await type('Time', 'noonish')
  await reads('Enter a time like 1:00 PM or 13:00.')
  await type('Time', '6:45 am')
  await reads(/^Alarm set for .* at 6:45\sAM\.$/)
  // The field has the keyboard again.
  await page.keyboard.type('22:15\n')
  await reads(/^10:15\sPM$/)
  await takeScreenshots(page, 'clock-alarms')
  await view.getByLabel('Name').fill('Swim')
  await view.getByRole('tab', { name: 'Timers' }).click()
  await type('Name', 'Tea')
  await press('Pause Tea')
  await reads('Paused')
  await view.getByLabel('Minutes').fill('0')
  await type('Seconds', '1')
  await reads('Finished')
  await type('Minutes', '75')
  await reads('of 1:15:00')
  await takeScreenshots(page, 'clock-timers')
  await view.getByRole('tab', { name: 'Pomodoro' }).click()
  await press('Start Pomodoro')
  await reads('Focus · Round 1')
  await takeScreenshots(page, 'clock-pomodoro')
  await view.getByRole('tab', { name: 'Alarms' }).click()
  expect(await view.getByLabel('Name').inputValue()).toBe('Swim')

  await fakeMembers(page, olni)
  await open('mind')
  await reads('No ideas yet')
  await type('New idea', 'Swap seeds with the neighbours')
  await reads('Swap seeds with the neighbours')
  await type('New idea', 'Keep a seed library at the gate')
  await reads('Earlier: Swap seeds with the neighbours')
  await press('Keep')
  await view.getByRole('button', { name: 'Keep', pressed: true }).waitFor()
  await type('Ask Olni about this idea', 'Where do I begin?')
  await reads(/With one shelf\./)
  await view.getByRole('img', { name: 'Save → Swap' }).evaluate(picture => picture.decode())
  await takeScreenshots(page, 'mind')
})

function olni(): Partial<Bridge> {
  const links: string[] = []
  const svg = `<svg viewBox="0 0 640 360"><g fill="#fff8eb" stroke="#ad7b38"><path d="M260 180h120"/>
    <rect x="80" y="140" width="180" height="80" rx="12"/><rect x="380" y="140" width="180" height="80" rx="12"/></g></svg>`
  return {
    mindList: async () => ({ ok: true, cards: [] }),
    async mindAdd({ said }) {
      const thinking = { move: 'plan' as const, note: 'You made a habit into a place.', links: [...links] }
      links.push(said)
      const drawing = { shape: 'flow' as const, labels: ['Save', 'Swap'], svg }
      return {
        ok: true,
        card: { id: said, at: 0, said, sentence: said, confidence: 0.5, thinking, ...drawing },
      }
    },
    mindVote: async () => ({ ok: true }),
    mindAsk: async () => ({ ok: true, answer: 'With one shelf.' }),
  }
}
