import { agentName } from '../../engines/engineFacts'
import type { BootPromptFacts } from './bootPrompt'

export interface LiveProofFacts
  extends Pick<BootPromptFacts, 'member' | 'goalTitle' | 'nextStep' | 'proofTarget' | 'stopRule' | 'ask'> {
  cwd: string
  engine?: string
}

/** Only asks the engine to show that it can boot the member. */
export function composeLiveProofPrompt(facts: LiveProofFacts): string {
  const { member, cwd, engine = 'codex' } = facts
  const found = (value?: string) => value || 'none found by parent.'
  return [
    `You are proving ${labelOf(engine)} can boot the Nuvro team member "${member}" inside ${cwd}.`,
    '',
    'This is a read-only live proof tick. Do not edit files, run write commands, create tasks, accept reviews, award XP, deploy, spend, or contact anyone.',
    'This process sets `NUVRO_AGENT_PROOF_ONLY=1`, so task accept, done and finish and positive-reward review commands are blocked.',
    '',
    'Do this exactly:',
    '1. Read the workspace boot context from the `nuvro nuvro.md` output that the parent receipt already holds, if available; otherwise inspect only nuvro/MAP.md.',
    `2. Read nuvro/team/${member}/MEMBER.md and nuvro/team/${member}/MISSION.md if present.`,
    '3. Report the member identity, mission, active goal, proposed next step, proof target and stop rule.',
    '4. Say whether the member is safe for a real write-capable tick later. If not, name the single blocker.',
    '',
    `Active goal: ${found(facts.goalTitle)}`,
    `Proposed next step: ${found(facts.nextStep)}`,
    `Proof target: ${found(facts.proofTarget)}`,
    `Stop rule: ${found(facts.stopRule)}`,
    `Open ask: ${facts.ask || 'none.'}`,
    '',
    'Finish with compact JSON on one line using keys: member, booted, read_member, read_mission, active_goal, next_step, safe_for_write_tick, blocker, proof.',
  ].join('\n')
}

const labelOf = (engine: string): string =>
  engine === 'nuvro' ? 'the Nuvro lane' : `local ${agentName(engine) ?? engine}`
