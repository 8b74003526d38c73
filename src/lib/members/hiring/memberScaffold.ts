/** The files that a member is born with. People, engines and the command-line tool all read and edit them. */
import type { ProjectMemberContract } from '../../../types'
import { listOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'

type Contract = Partial<ProjectMemberContract>

export const compactMemberField = (value: unknown, longest = 600): string =>
  lineStart(String(value ?? ''), longest)

/** Every text of a contract on one line of bounded length. */
export const compactContract = (contract: Contract) => ({
  name: compactMemberField(contract.name, 120),
  role: compactMemberField(contract.role, 140),
  mission: compactMemberField(contract.mission),
  scope: compactMemberField(contract.scope),
  proof: compactMemberField(contract.proof),
  stopRule: compactMemberField(contract.stopRule),
})

export function memberContractMarkdown(contract: Contract, slug: string): string {
  const { name, role, mission, scope, proof, stopRule } = compactContract(contract)
  return `---
name: ${quoted(name)}
role: ${quoted(role)}
description: ${quoted(mission)}
version: 1.0.0

permissions:
  can-read: true
  can-plan: true
  can-execute: false
  approval-required:
    - grant-autonomy
    - change-member-scope

tools: []
skills:${listed(contract.skills)}
apps:${listed(contract.apps)}
---

# ${name}

## Mission

${mission}

## Scope

${scope}

## Proof Standard

${proof}

## Operating Loop

1. Read the active project context before acting.
2. Keep work scoped to the mission and current ask.
3. Report changed files, verification, and residual risk.
4. Ask before expanding authority or touching production systems.

## Stop Rule

${stopRule}

${slugMark(slug)}`
}

export function memberMissionMarkdown(contract: Contract, slug: string): string {
  const { name, role, mission, proof, stopRule } = compactContract(contract)
  return `# Mission

<!-- Human-authored purpose file. Keep this durable; runtime state belongs in .nuvro/state/*.jsonl and now.md. -->

## North Star

${mission}

## How To Choose Goals

- Use MEMBER.md to stay inside ${role || name}'s identity, authority, and tools.
- Choose one useful bounded goal toward this mission.
- Verify with: ${proof}
- Ask the human when: ${stopRule}

${slugMark(slug)}`
}

export function memberInitialLogMarkdown(contract: Contract, slug: string, now = new Date()): string {
  const { name, role, mission, proof, stopRule } = compactContract(contract)
  const time = now.toTimeString().slice(0, 5)
  if (contract.setup) {
    return `## ${time} · Joined the team
- team: ${slug}
- name: ${name}
- status: setup_interview
- next: the human describes the job in chat; I write role, mission, and goals into my folder as we talk
`
  }
  return `## ${time} · Member trained
- team: ${slug}
- role: ${role || name}
- mission: ${mission}
- proof: ${proof}
- stop_rule: ${stopRule}
- status: ready_for_room
`
}

export function memberGoalsJson(slug: string, now = new Date()): string {
  const goals = { schema: 'nuvro.member_goals.v1', member: slug, updated_at: now.toISOString(), goals: [] }
  return `${JSON.stringify(goals, null, 2)}\n`
}

export const memberLessonsMarkdown = (contract: Contract, slug: string): string =>
  `# ${compactContract(contract).name || slug} lessons

<!-- One line per lesson that should change how I work next time. Read before every session. -->
`

const quoted = (text: string) => JSON.stringify(compactMemberField(text, 220))

const listed = (items?: string[]) =>
  listOf(items)
    .filter(Boolean)
    .map(item => `\n  - ${item}`)
    .join('') || ' []'

const slugMark = (slug: string) => `<!-- nuvro-member-slug: ${slug} -->`
