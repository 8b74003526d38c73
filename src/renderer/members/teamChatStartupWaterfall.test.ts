import { afterEach, expect, test, vi } from 'vitest'
import { createTeamChatStartup, type StartupNote, type StartupStage } from './teamChatStartupWaterfall'

afterEach(() => vi.useRealTimers())

function load(visibility = 'visible') {
  vi.useFakeTimers({ now: 0 })
  const marks = new Map<string, number>()
  const startup = createTeamChatStartup({
    performanceApi: {
      mark: name => marks.set(name, Date.now()) as never,
      getEntriesByName: name => (marks.has(name) ? [{ startTime: marks.get(name) } as never] : []),
    },
    visibility: () => visibility,
  })
  const lines: unknown[] = []
  startup.armTeamChatStartupWatchdog({
    recordTeamChatStartupTelemetry: async line => ({ ok: lines.push(line) > 0 }),
  })
  function reach(...stages: StartupStage[]): void {
    for (const stage of stages) {
      vi.advanceTimersByTime(450)
      startup.markTeamChatStage(stage)
    }
  }
  return { ...startup, lines, reach }
}

test('the line goes out once, with the first time of each stage and what was counted', () => {
  const { reach, lines, noteTeamChatStartup: note, measureTeamChatStartup } = load()
  note({ threadCount: 150, rosterCount: 4, rosterOutcome: 'odd' })
  note({ threadCount: 50, rosterCount: 5, rosterOutcome: 'retried' })
  note({ threadCount: Number.NaN, rosterOutcome: 'ok' })
  reach('workspace-config', 'roster-ready', 'active-project-threads', 'first-paint', 'roster-ready')
  vi.runAllTimers()
  expect(lines).toMatchObject([
    {
      ok: true,
      totalMs: 1800,
      stageMs: { 'roster-ready': 900 },
      threadCount: 200,
      rosterCount: 5,
      rosterOutcome: 'retried',
    },
  ])
  expect(measureTeamChatStartup().withinBudget).toBe(true)
})

test.each<[string, string, StartupNote, StartupStage, string[]]>([
  ['a hidden window', 'hidden', { rosterRequested: true, viewMounted: true }, 'roster-ready', []],
  ['a view that never came', 'visible', { rosterRequested: true }, 'roster-ready', []],
  ['no paint', 'visible', { rosterRequested: true, viewMounted: true }, 'roster-ready', ['first-paint']],
  ['no roster', 'visible', {}, 'first-paint', ['roster-ready']],
])('a start that stalls: %s', (_, visibility, noted, last, failedStages) => {
  const { reach, lines, noteTeamChatStartup } = load(visibility)
  noteTeamChatStartup(noted)
  reach('workspace-config', 'active-project-threads', last)
  vi.runAllTimers()
  expect(lines).toMatchObject(failedStages.map(failedStage => ({ ok: false, failedStage })))
})
