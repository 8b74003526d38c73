import { expect, test } from 'vitest'
import { nextViewContext } from '../windows/viewContext'
import { summarizeViewIncidents, viewWasShown } from './viewIncidents'

const at = (seconds: number, kind: string, fields = {}) => ({
  ts: seconds * 1000,
  kind,
  view: 'chat',
  incidentWindow: '7.1',
  ...fields,
})
const hang = (seconds: number, fields = {}) => at(seconds, 'renderer_unresponsive', fields)
const twoHangs = [{ alerts: 1 }, { alerts: 1 }]

test.each([
  [
    'alerts up to two minutes apart are one hang',
    [hang(0), hang(100), hang(220), hang(340.5)],
    [{ alerts: 3, lastTs: 220_000 }, { alerts: 1 }],
  ],
  [
    'a recovery ends it',
    [hang(0), at(45, 'renderer_responsive'), hang(50)],
    [{ recoveredAfterMs: 45_000 }, { alerts: 1 }],
  ],
  ['so does a new launch', [hang(0), at(1, 'boot_start'), hang(2)], twoHangs],
  [
    'so does a reload that was asked for',
    [hang(0), at(1, 'renderer_gone', { requestedRecovery: true }), hang(2)],
    twoHangs,
  ],
  ['another view hangs anew', [hang(0), hang(1, { view: 'files' })], twoHangs],
  ['so does another window', [hang(0), hang(1, { incidentWindow: '7.2' })], twoHangs],
  [
    'copies and clean exits are none',
    [hang(0, { agentRun: true }), hang(1, { dev: true }), at(2, 'renderer_gone', { reason: 'clean-exit' })],
    [],
  ],
  [
    'tabs and views',
    [
      at(0, 'browser_tab_gone', { reason: 'unresponsive' }),
      at(1, 'browser_tab_gone', { reason: 'crashed' }),
      at(2, 'view_error', { cause: 'load' }),
      at(3, 'view_error', { view: 'My secret plan' }),
    ],
    [
      { view: 'browser', type: 'tab hang' },
      { view: 'browser', type: 'tab crash' },
      { view: 'chat', type: 'load error' },
      { view: 'unknown', type: 'render error' },
    ],
  ],
])('%s', (_, rows, incidents) => {
  expect(summarizeViewIncidents(rows)).toMatchObject(incidents)
})

test('a change of view is told once, and opens the docked pane too', () => {
  const first = nextViewContext(undefined, 'chat', 'A title')
  expect(nextViewContext(first, 'chat', null)).toBe(first)
  const second = nextViewContext(first, 'files', 'element')
  expect(second).toEqual({ view: 'files', dock: 'element', previousView: 'chat', previousDock: null })
  const row = at(0, 'desktop_view_shown', second)
  expect(['files', 'feed', 'unknown', 'chat'].filter(view => viewWasShown(row, view))).toEqual([
    'files',
    'feed',
    'unknown',
  ])
})
