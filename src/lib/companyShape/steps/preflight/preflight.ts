/** The first step: whether a person can be asked now to approve the batch. All later steps use its receipt. */
import { AWAITS_A_HUMAN, PROBE_GUARDRAILS } from '../frame/guardrails'
import { backendRepoOf, backendRootOf } from '../frame/settings'
import { EXIT, type Step } from '../frame/step'
import { checkPreflight } from './checkPreflight'
import { readExpectedReviewState } from './expectedQueue'
import { loadFixture, loadLiveState } from './outsideState'

export const preflightStep: Step = {
  kind: 'preflight',
  usage: [
    '[--out path] [--backend-root path] [--repo owner/name]',
    'Read-only preflight for the backend feedback PR batch. It writes a receipt',
    'with backend master SHA, PR state/checks, and feedback queue state. It never',
    'merges, deploys, dispatches schedulers, or mutates feedback.',
  ],
  valueOptions: ['--backend-root', '--repo', '--fixture', '--out'],

  async work(run) {
    const [backendRoot, repo, fixture] = [backendRootOf(run), backendRepoOf(run), run.given.path('--fixture')]
    const expected = await readExpectedReviewState(run.root)
    const state = await (fixture ? loadFixture(fixture) : loadLiveState(run, backendRoot, repo))
    const verdict = checkPreflight(state, expected)
    return {
      exitStatus: verdict.preflightClean ? EXIT.ready : EXIT.held,
      receipt: ({ receiptPath, ...head }) => ({
        ...head,
        backendRoot,
        repo,
        mode: fixture ? 'fixture' : 'live-read-only',
        receiptPath,
        ...AWAITS_A_HUMAN,
        ...verdict,
        expected,
        ...state,
        guardrails: PROBE_GUARDRAILS,
      }),
    }
  },
}
