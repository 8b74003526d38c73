/** All that a tick tells its engine: who it is, where it may write, what it may do, its goal, and how to leave proof. */

import { pluralize } from '../../base/text/pluralize'
import { shellQuote } from '../../base/text/shellQuote'
import type { HandoffRequest } from '../lanes/handoffRequest'
import { INBOX_DONE } from './inboxDone'

export interface BootPromptFacts {
  member: string
  /** The member's worktree, once there is one. */
  cwd?: string | null
  /** The shared checkout. */
  sourceRoot: string
  /** What the project has that the member's branch lacks. */
  newer?: { head: string; count: number } | null
  goalTitle?: string
  nextStep?: string
  selectedTarget?: string
  proofTarget?: string
  stopRule?: string
  ask?: string | null
  keepWorking?: boolean
  wallSeconds?: number
  /** The runner measures, commits and records for it: it can't write outside its checkout. */
  scoreGated?: boolean
  handoff?: HandoffRequest | null
  cloudLines?: string[]
  continuityLines?: string[]
}

type Lines = (string | false | null | undefined)[]

export function composeBootPrompt(facts: BootPromptFacts): string {
  const { member, sourceRoot, handoff, cloudLines = [] } = facts
  return [
    `You are the Nuvro team member "${member}", operating autonomously. The canonical project (identity, tasks, receipts and logs) lives at ${sourceRoot}.`,
    ...(handoff ? handoffLines(handoff) : []),
    ...workspaceLines(facts),
    ...cloudLines,
    ...runLines(facts),
    ...contractLines(facts),
    ...goalLines(facts),
    ...workLines(facts),
    'Finish with a short plain summary: what you did, the proof, the risk, and the single next move. No fluff, no all-caps, no filler.',
  ]
    .filter(Boolean)
    .join('\n')
}

const handoffLines = ({ from, ask }: HandoffRequest): Lines => [
  `Your teammate "${from}" handed you this work. It is your goal for this run, ahead of your inbox and your own goal:`,
  ...ask.split(/\r?\n/).map(line => `> ${line}`),
  `Do it inside your own scope and verify it. Your final summary goes back to ${from}'s chat, so end it with the plain answer or result they need. If the work is not yours, say so and name its owner.`,
]

const workspaceLines = ({ cwd, sourceRoot, newer, scoreGated }: BootPromptFacts): Lines => [
  cwd && cwd !== sourceRoot
    ? `Your writeable workspace is the isolated checkout at ${cwd}: make every file edit inside it and nowhere else.`
    : 'A fresh isolated checkout of the project is cut before the real run starts; every file edit goes there.',
  newer &&
    `The project has ${pluralize(newer.count, 'commit')} that your branch lacks. Before you edit, run \`git merge ${newer.head}\` in your checkout, and where the two meet keep what each side meant.`,
  `Never edit, commit, stash or clean files inside ${sourceRoot}: it can hold unrelated uncommitted work. A check that calls the source checkout dirty describes pre-existing state that is not your task.`,
  `What the person has changed there since the last commit is missing from your checkout. Before you rely on a document, such as a price list, look whether ${sourceRoot} has a newer one. Only read it there: with a copy of it on your branch, git would refuse to merge your work.`,
  !scoreGated &&
    `Run nuvro commands against the source project so that task truth and member state land canonically: ${atSource(sourceRoot, 'nuvro ...')}`,
]

const runLines = ({ keepWorking, wallSeconds, scoreGated }: BootPromptFacts): Lines => [
  [
    keepWorking
      ? 'This is a LONG self-operating run: keep working step after step until the goal is genuinely finished, you are truly blocked on a person (an answer, an approval or missing access), or you are stopped. Do not stop after one step.'
      : 'This is ONE bounded self-operating tick.',
    'You are authorized for scoped repository work but not for acceptance. Do real work, then leave proof ready for a person to accept or revise.',
  ].join(' '),
  wallSeconds
    ? `This run is cut off after ${timeSpan(wallSeconds)}. If a job does not fit, take a smaller piece. ${scoreGated ? 'Finish one edit before you begin another.' : 'Commit or save progress early and record the next action before the wall, so that a cut-off run resumes instead of restarting.'}`
    : null,
]

const contractLines = ({ scoreGated }: BootPromptFacts): Lines => [
  'Business-forward autonomy contract:',
  "- Background work never interrupts the person's desktop. Verify only through command-line tools: do not launch the desktop application or its self-tests, `open`, AppleScript, or live browser or computer tools, and do not touch existing windows. When desktop proof is required, report it as pending; never claim or bypass it.",
  '- Prefer real task truth over synthetic drills: advance an existing open or claimed task when there is one.',
  '- Without an executable task, inspect current failures and mission gaps for one justified task. Never invent a task or a status document to manufacture activity.',
  '- Useful growth stays inside your mission: a demonstrated problem, a workflow improved with evidence, a missing decision documented, or a concrete feature tied to a user need. Check existing tasks and earlier proposals first.',
  !scoreGated &&
    '- Coordinate with teammates through shared task records. Delegate a scoped task only when it belongs to that teammate. Never wake other workers recursively or widen their authority.',
  '- With no justified executable next step left, stop quietly and record why. Rest is a valid outcome.',
  [
    scoreGated
      ? '- Routine scoped fixes, tests and cleanup inside your checkout are already authorized.'
      : '- Routine scoped fixes, tests, cleanup, commits and pushes are already authorized.',
    'Do not request permission again for them. An independent coordinator reviews and merges verified output.',
  ].join(' '),
  scoreGated
    ? '- Delivery: leave your change uncommitted in the isolated checkout. You have no network and cannot write outside the checkout, so run no git commit, git push or nuvro task commands. The runner re-measures the score and commits and pushes only a kept change.'
    : '- Delivery before success: after the command-line checks pass, commit only files you own, push your own branch, and record the remote commit and review link on the task before reporting delivery. When time runs short, push a smaller coherent checkpoint. A local edit or a passing check is not a shipped outcome. If anything is pending (a check, a push, desktop proof, a protected-lane decision), say so and leave completion pending. Never bypass review, merge authority or required proof.',
  [
    scoreGated
      ? '- Code edits: implement the named task inside the isolated checkout that is already cut.'
      : '- Code edits: claim the named task and implement it inside the isolated checkout that is already cut.',
    'Preserve the shared checkout and unrelated changes. Never run parallel writers in one checkout.',
    !scoreGated && 'Record the branch and proof on the task.',
  ]
    .filter(Boolean)
    .join(' '),
  '- Token discipline: read MAP.md and the task record first, make no broad scans, use the narrowest verifier that proves the task, and stop when the proof is strong enough.',
  '- Authority brakes: do not deploy, spend money, contact customers, mutate feedback, accept/revise Review cards, award XP, or change score/reward formulas; write an ask when those are required.',
  "- Task boundary: never run `nuvro task done`, `nuvro task finish`, `nuvro task accept`, a positive-reward `nuvro task review`, a live `nuvro task auto-accept-certified`, or the project's own script that auto-accepts reviews.",
  '- This process sets `NUVRO_AGENT_PROOF_ONLY=1`, so forbidden task acceptance commands should fail. Treat that as the correct safety rail.',
]

function goalLines(facts: BootPromptFacts): Lines {
  const { member, sourceRoot, handoff, continuityLines = [] } = facts
  const folder = `${sourceRoot}/nuvro/team/${member}`
  const resolved = {
    'Active goal': facts.goalTitle,
    'Proposed next step': facts.nextStep,
    'Selected target for this tick': facts.selectedTarget,
    'Proof target': facts.proofTarget,
    'Stop rule': facts.stopRule,
    'Open ask from last wake': facts.ask,
  }
  return [
    'Operate the Nuvro way:',
    `1. MAPFIRST: read ${sourceRoot}/nuvro/MAP.md BEFORE searching for anything. Do not run \`nuvro nuvro.md\` or any other boot or state-writing command: this tick is already booted.`,
    `2. Read your identity files in the source project: ${folder}/MEMBER.md, MISSION.md, goals.json and now.md. They are the operator's marching orders (one-on-ones write roadmap and motivation there). Stay strictly inside your scope, authority and tools, and honor the mission's stop rule.`,
    `3. The goal and wake are already resolved below. ${facts.scoreGated ? '' : 'Claim an existing actionable task. '}Do not run another member wake or tick merely to create a proposal; turn the goal into verified work.`,
    handoff
      ? `     This run's goal is the handoff from ${handoff.from} above; your inbox waits for a later run. For context only:`
      : `     Read ${folder}/feedback.md FIRST. If it has an unchecked item, the TOP one is this tick's goal: do it, with matching task proof. When all of it is done, write \`${INBOX_DONE}\` on a line of its own in your summary, and the runtime checks it off; do not copy the inbox into your checkout. The inbox outranks self-picked work. Otherwise:`,
    ...Object.entries(resolved).map(([name, value]) => value && `   ${name}: ${value}`),
    ...continuityLines,
  ]
}

function workLines({ member, sourceRoot, keepWorking, scoreGated }: BootPromptFacts): Lines {
  const task = (words: string) => atSource(sourceRoot, `nuvro task ${words}`)
  return [
    keepWorking
      ? '4. Work toward that next step continuously. Verify each piece as it lands, then take the next useful step toward the same goal. Stop only when the goal is done, a person must decide, or no useful step remains.'
      : '4. Do ONE bounded action toward that next step — a real business task change or artifact inside your checkout, small enough to verify in this tick.',
    ...(scoreGated
      ? ['5. Verify it, and name the checks and their results in your summary:']
      : [
          '5. Verify it. Then write proof the Nuvro way:',
          `     - If a task is complete, run ${task(`ready <id> --as ${member} --verify "exact meaningful verifier command" --result "what now works and why"`)} so that it lands in Review with a pending human accept.`,
          `     - If you only verified another agent, run ${task(`review <id> --reward 0 --as ${member}-review --proof "specific verifier commands passed and proof inspected"`)}`,
          `     - Otherwise leave context with ${task('note <id> "..."')}`,
        ]),
    '     - The runtime writes the canonical receipt and log, so write no duplicate status document.',
    `     - Add a lesson to nuvro/team/${member}/lessons.md inside your checkout only when it changes a future decision. Keep that file under 30 lines by folding older lessons into fewer, sharper ones, never by pruning raw logs or receipts.`,
    '     - Never mark the task Done; a person accepts or revises it later.',
    '6. If vision, taste, risk, or NEW authority is required, STOP and write the ask instead of guessing.',
  ]
}

const atSource = (sourceRoot: string, command: string) => `(cd ${shellQuote(sourceRoot)} && ${command})`

function timeSpan(seconds: number): string {
  if (seconds >= 120) return `about ${Math.round(seconds / 60)} minutes`
  const whole = Math.round(seconds)
  return pluralize(whole, 'second')
}
