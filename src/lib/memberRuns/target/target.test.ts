import { expect, test } from 'vitest'
import { missionTargetsFromText } from './missionTargets'
import { readTargetBackoff, recordTargetResult, selectOperateTarget } from './targetRotation'

test('targets that change nothing are set aside, retried in turn, and revived by a success', () => {
  let latest = {}
  let minute = 0
  function run(isSuccess = false) {
    const backoff = readTargetBackoff(latest)
    const selection = selectOperateTarget('ada', ['Dig', { target: 'Plant', priority: 3 }, 'Dig '], backoff)
    const result = recordTargetResult(backoff, selection, isSuccess, new Date(++minute * 60_000))
    latest = { target_backoff: result.state }
    return { ...selection, ...result }
  }
  const runs = Array.from({ length: 11 }, () => run())

  expect(runs.map(({ target }) => target)).toEqual([
    ...['Plant', 'Dig', 'ada member loop'].flatMap(target => [target, target, target]),
    ...['Plant', 'Dig'],
  ])
  expect(runs[2]).toMatchObject({
    state: { rotated_to: 'Dig' },
    blocked_note: 'Set aside after 3 failed tries: Plant.',
  })
  expect(runs.slice(2, 5).map(({ notice_lines }) => notice_lines.length)).toEqual([0, 3, 0])
  expect(runs[10]?.notice_lines.at(-1)).toContain('"Dig" was set aside longest ago')
  expect(run(true).state.blocked_targets.map(({ target }) => target)).toEqual(['Plant', 'Dig'])
  expect(run()).toMatchObject({ target: 'ada member loop', retried_set_aside: false })
})

test('a stored target at the limit is set aside even when the list lacks it', () => {
  const backoff = readTargetBackoff({
    target_backoff: { target: 'Dig', consecutive_failures: 3, blocked_targets: [7] },
  })
  expect(selectOperateTarget('ada', ['Dig'], backoff, ['Weed']).target).toBe('Weed')
})

test("a mission's lists and first paragraphs become targets", () => {
  const mission = [
    '# Mission\n- Not this',
    '## North Star\nA garden\nin bloom\n<!-- a hint -->\nAll year\n\nNot a third',
    '## Rules\n- Nor this',
    '### Focus areas\nNor an introduction\n- **Roses** <!-- red --> first\n  - nor a detail\n2) Tulips',
  ]
  expect(missionTargetsFromText(mission.join('\n'))).toEqual([
    'A garden in bloom',
    'All year',
    'Roses first',
    'Tulips',
  ])
})
