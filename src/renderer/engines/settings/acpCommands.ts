/**
 * Commands that the person may copy from an approval packet into their shell. A packet is a file that others write, so a
 * command is offered only when it does the one thing that its stage asks for.
 */
import type { AcpApprovalStage, AcpRegistryAgent } from '../../../types'
import { capitalizeLabel } from '../engineSettings'

const LIVE_PROOF = 'acp:live-proof-queue'
const INSTALL = 'acp:registry-install-binaries'
const EXPOSURE = 'acp:product-exposure'
/** What would make a shell run a second command or write a file. */
const SHELL_SYNTAX = /[\x00-\x1f\x7f\u2028\u2029;&|`$<>()]/

const commandCheck = (script: string, required: string[], forbidden: string[]) => (text: string) => {
  const command = text.trim()
  return (
    command.startsWith(`npm run ${script} `) &&
    !SHELL_SYNTAX.test(command) &&
    required.every(word => command.includes(word)) &&
    !forbidden.some(word => command.includes(word))
  )
}

const INSTALLING = ['--confirm-install', '--allow-network-downloads', '--allow-file-urls', INSTALL]

export const isLiveProofApprovalCommand = commandCheck(
  LIVE_PROOF,
  ['--confirm-paid-turn'],
  [...INSTALLING, '--approve-live-proved', EXPOSURE],
)

export const isRegistryInstallCommand = commandCheck(
  INSTALL,
  ['--confirm-install', '--allow-network-downloads', '--write-overrides', '--write-receipt'],
  ['--confirm-paid-turn', '--approve-live-proved', LIVE_PROOF, EXPOSURE],
)

export const isProductExposureApprovalCommand = commandCheck(
  EXPOSURE,
  ['--approve-live-proved', '--write'],
  [...INSTALLING, '--confirm-paid-turn', LIVE_PROOF],
)

export function mayCopyStageCommand(
  { id, approvalRequired }: AcpApprovalStage,
  command: string,
  isTrusted: boolean,
): boolean {
  if (!approvalRequired) return !SHELL_SYNTAX.test(command.trim())
  if (!isTrusted) return false
  if (/exposure/i.test(id)) return isProductExposureApprovalCommand(command)
  if (/proof/i.test(id)) return isLiveProofApprovalCommand(command)
  return /install/i.test(id) && isRegistryInstallCommand(command)
}

export const installCommandOf = ({ installPlan, nextCommands }: AcpRegistryAgent): string =>
  installPlan?.installCommand || nextCommands?.[0] || ''

export function mayCopyInstallCommand(
  agent: AcpRegistryAgent,
  isTrusted: boolean,
  installableIds: readonly string[],
): boolean {
  const command = installCommandOf(agent)
  return (
    isTrusted &&
    installableIds.includes(agent.id) &&
    `${command} `.includes(`--agent ${agent.id} `) &&
    isRegistryInstallCommand(command)
  )
}

export function stageStatusLine(stage: AcpApprovalStage): string {
  const { approvalRequired, futureApprovalRequired, blockedUntil, count = stage.currentEligible } = stage
  const state =
    (approvalRequired && 'Approval required') ||
    (blockedUntil && 'Blocked') ||
    (futureApprovalRequired && 'Future approval') ||
    'Safe refresh'
  return [state, typeof count === 'number' && String(count), blockedUntil].filter(Boolean).join(' · ')
}

export function installPlanLine({ installPlan = {} }: AcpRegistryAgent): string {
  const { preflightStatus, archiveReachability, archiveKind, expectedCommandPath } = installPlan
  return [
    preflightStatus && `Preflight ${inWords(preflightStatus)}`,
    archiveReachability?.status && `archive ${inWords(archiveReachability.status)}`,
    `${archiveKind || 'binary'} -> ${expectedCommandPath || 'planned install path'}`,
  ]
    .filter(Boolean)
    .join('; ')
}

export const inWords = (id: string): string => id.replace(/[_-]+/g, ' ').trim()
export const asTitle = (id: string): string => capitalizeLabel(inWords(id))
