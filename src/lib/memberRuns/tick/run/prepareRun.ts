/** The last steps before an engine starts: its prompt, and how things stand, so that what it changed can be told. */

import { textOf } from '../../../base/json/fields'
import { readJsonFileAsync } from '../../../projects/ownFiles'
import { memberInputFingerprint } from '../../batch/inputFingerprint'
import { planLearning } from '../../learning/planLearning'
import { readLearningHistory } from '../../learning/trial'
import { snapshotRunGitEvidence } from '../../progress/headReflog'
import { compact } from '../../shortText'
import { memberFilePath, readInboxTask, readTasks } from '../memberFiles'
import type { TickPlan } from '../plan'
import { bootPromptOf } from '../planRecord'
import { type Tick, tellPhase } from '../tick'
import { inspectWorktree } from '../workspace'

export type PreparedRun = Awaited<ReturnType<typeof prepareRun>>

export async function prepareRun(tick: Tick, plan: TickPlan) {
  const { root, member, git } = tick
  const cwd = plan.worktree?.project_path ?? root
  const [inbox, tasks, inspection, gitEvidence, inputFingerprint] = await Promise.all([
    readInboxTask(root, member),
    readTasks(root),
    inspectWorktree(tick, plan),
    snapshotRunGitEvidence(git, plan.worktree?.path),
    memberInputFingerprint(root, member),
  ])
  // Without it the score's step rejects the run.
  const scoreGit = plan.score && (await tick.scoreStep.scoreGitSnapshot(cwd).catch(() => null))
  const learning = await learningOf(tick, plan, inbox, tasks)

  for (const phase of phasesOf(tick, plan, inbox)) if (phase) tellPhase(tick, phase)
  tick.activity?.update({ worktreePath: cwd })
  return {
    cwd,
    bootPrompt: bootPromptOf(tick, plan, inspection, learning?.plan.lines),
    learning,
    /** What the person has asked for, and this run is to do. */
    inbox: tick.handoff ? '' : inbox,
    before: { tasks, inspection, gitEvidence, scoreGit, inputFingerprint },
  }
}

/** Only a member that keeps working at its own goal makes trials. */
async function learningOf(
  tick: Tick,
  { goal, selection, score, previous }: TickPlan,
  inbox: string,
  tasks: unknown[],
) {
  const { root, member } = tick
  if (!tick.mayWrite || !tick.options.keepWorking || tick.handoff) return null
  const history = await readLearningHistory(root, member)
  const plan = planLearning({
    member,
    goalId: textOf(goal.goal?.id),
    experimentId: textOf(goal.experiment?.id),
    goals: await readJsonFileAsync(memberFilePath(root, member, 'goals.json')),
    target: selection.target,
    proofTarget: goal.proofTarget,
    inbox,
    scoreId: score?.line?.id,
    previous: previous.always_on_learning,
    history,
    tasks,
  })
  return plan && { plan, history }
}

function phasesOf({ handoff }: Tick, { goal, selection }: TickPlan, inbox: string) {
  const subject = compact(inbox || goal.goalTitle, 220)
  return [
    handoff
      ? `Working on ${handoff.from}'s handoff: ${compact(handoff.ask, 200)}`
      : subject && `Working on: ${subject}`,
    !handoff && !inbox && `Next: ${selection.target}`,
    `Done when: ${goal.proofTarget}`,
  ]
}
