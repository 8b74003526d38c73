import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

/** Runs the script that an action sent, on a Mac with these browsers of one name. */
function carryOut([, , , script, , ...values]: string[], running: number[]) {
  const shown: unknown[] = []
  const browser = (id: unknown) => ({
    activate() {},
    windows: [
      {
        activeTab: {
          set url(address: string) {
            shown.push(id, address)
          },
        },
      },
    ],
  })
  const processes = { whose: () => ({ unixId: () => running }) }
  const globals = {
    Application: (id: unknown) =>
      id === 'System Events' ? { applicationProcesses: processes } : browser(id),
    values,
  }
  runInNewContext(`${script}\nrun(values)`, globals)
  return shown
}

test('the browser’s downloads open in the person’s browser, never in the one that draws our windows', async () => {
  const { act, standIn } = voiceActionsAtWork()
  expect(await act('open_browser_page', { target: 'downloads' })).toMatchObject({ ok: true })
  const [{ args } = { args: [] }] = standIn.calls('osascript')
  const [own, persons] = [4712, 815]
  expect(carryOut(args, [own, persons])).toEqual([persons, 'chrome://downloads/'])
  expect(carryOut(args, [])).toEqual(['Google Chrome', 'chrome://downloads/'])
  expect(() => carryOut(args, [own])).toThrow('Open your own Google Chrome first.')
})
