/** One pain for each test that fails on main. A failing test that disappears from the sweep stays a pain. */
import { basename } from 'node:path'
import { unique } from '../../base/lists'
import { type Finding, GATE_SOURCE } from '../finder/pain'
import { type GateResult, SCRIPT_EXTENSION, type SweepRow } from '../gateSweep/gateRows'
import { type Detector, FALLBACK_OWNER, firstMatch } from './detector'
import { timesOf } from './evidence'

/** Finds a failing test's owner by words in its name. */
const OWNER_RULES: [string, RegExp][] = [
  ['dozadur-irerod', /command|orb/i],
  ['voice-owner', /voice|ambient|listener|night-mode/i],
  ['devin-engine-owner', /acp|engine|codex|cursor|claude|devin|grok|muse|model|nuvro2|proxy/i],
  ['browser-dev', /browser|pdf/i],
  ['integrator', /inbox|gmail|calendar|integration|crm|connector/i],
  ['interface-dev', /markdown|present|slide|editor|artifact|block|publish|export|interactive/i],
  [
    'chat-experience-lead',
    /team-chat|message|stream|thread|transcript|composer|compaction|final-answer|refusal|receipt|render/i,
  ],
  ['release-sentinel', /release|updater/i],
  ['security-owner', /security|keychain/i],
  ['payments-infra', /payment|billing/i],
  ['mission-lead', /mission/i],
  ['signal-scout', /feedback|signal/i],
  ['alpha-scout', /alpha-scout/i],
  ['architect', /self-improv|architect|member-|team-hub|loop/i],
]

export const detectGates: Detector = ({ gates: sweeps, gateChecks }) => {
  const latest = sweeps.at(-1)
  if (!latest) return []
  // Checks after the last sweep are newer than its results.
  const rechecks = gateChecks.filter(({ ts }) => ts > latest.ts).flatMap(({ results }) => results)
  const everRed = sweeps.flatMap(({ notOk }) => notOk)

  return unique(everRed.map(({ file }) => file)).flatMap(file => {
    const isOwn = (result: GateResult) => result.file === file
    const recheck = rechecks.findLast(isOwn)
    if (recheck?.status === 'ok') return []
    const current = recheck && recheck.status !== 'missing' ? recheck : latest.notOk.find(isOwn)
    const hasLeft = !current && latest.files.length > 0 && !latest.files.includes(file)
    const isMissing = recheck?.status === 'missing' || hasLeft
    if (!current && !isMissing) return []

    const last = current ?? everRed.findLast(isOwn)!
    const redSweeps = [...sweeps.filter(({ notOk }) => notOk.some(isOwn)), ...(isMissing ? [latest] : [])]
    return findingOf(isMissing ? { ...last, status: 'missing' } : last, redSweeps, latest)
  })
}

function findingOf({ file, status, tail }: GateResult, redSweeps: SweepRow[], latest: SweepRow): Finding {
  const name = basename(file)
  const isMissing = status === 'missing'
  return {
    id: `gate.${name.replace(/^test-/, '').replace(SCRIPT_EXTENSION, '')}`,
    title: isMissing ? `A test that was red left the sweep: ${file}` : `A test fails on main: ${file}`,
    owner: firstMatch(OWNER_RULES, name) ?? FALLBACK_OWNER,
    events: 1,
    opportunities: 1,
    impact: 0.2,
    basis: 'a red test hides real breakage and makes every gate less trusted',
    times: timesOf(redSweeps),
    evidence: {
      file,
      status,
      tail,
      head: latest.head || null,
      sweptAt: latest.at || new Date(latest.ts).toISOString(),
      redSweeps: redSweeps.length,
    },
    guard: {
      name: 'tracked tests in the sweep',
      value: { gates: latest.total, green: latest.ok },
      rule: 'the sweep must not lose tests: deleting or skipping a test does not fix it',
    },
    firstCheck: isMissing
      ? `${file} was red and is no longer in the sweep. Restore it, or explain in the PR why it was removed on purpose.`
      : `Run HOME=$(mktemp -d) CI=1 node ${file} on a clean checkout of main and read the failure. Fix the code, or update the test to what main intends now; deleting or skipping it keeps this pain open.`,
    // Separate for each test, or the owner's next failing test would look like this one under a new name.
    source: `${GATE_SOURCE}: ${file}`,
  }
}
