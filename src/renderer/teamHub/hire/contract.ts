import type { ProjectMemberContract } from '../../../types'

export type ContractField = (typeof CONTRACT_FIELDS)[number]['field']

/** The parts of a member's contract, in the order of questions. */
export const CONTRACT_FIELDS = [
  { field: 'name', label: 'Name', question: 'Who are we training?' },
  { field: 'role', label: 'Role', question: 'What is their role?' },
  { field: 'mission', label: 'Mission', question: 'What are they here to achieve?' },
  { field: 'scope', label: 'Scope', question: 'What may they work on, and what not?' },
  { field: 'proof', label: 'Proof standard', question: 'What proof makes their work acceptable?' },
  { field: 'stopRule', label: 'Stop rule', question: 'When should this member stop and ask?' },
] as const

export const emptyContract: ProjectMemberContract = {
  name: '',
  role: '',
  mission: '',
  scope: '',
  proof: '',
  stopRule: '',
}

export const firstMissing = (contract: ProjectMemberContract) =>
  CONTRACT_FIELDS.find(({ field }) => !contract[field].trim())
