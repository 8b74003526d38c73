import { useEffect } from 'react'
import { listOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { approvedAgentsOf } from '../../../lib/engines/acp/gates/approvedAgents'
import type { AcpApprovalStage, AcpConnectionStatus, AcpRegistryAgent } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import {
  Group,
  Note,
  Row,
  statusViewReducer,
  useCopy,
  useRequestView,
  useStatusActions,
} from '../../settings'
import { Button } from '../../ui'
import {
  asTitle,
  installCommandOf,
  installPlanLine,
  inWords,
  mayCopyInstallCommand,
  mayCopyStageCommand,
  stageStatusLine,
} from './acpCommands'

type Copying = ReturnType<typeof useCopy> & { isTrusted: boolean }

/** What waits for approval before more agents can be connected. Most projects have no such packet, and see nothing. */
export function AcpApprovals() {
  const { bridge } = useWorkbench()
  const projectPath = useActiveProject()?.path
  const { value: status, run } = useRequestView<AcpConnectionStatus | undefined>(statusViewReducer)
  useEffect(
    () =>
      void run(
        () => bridge.getAcpConnectionStatus(projectPath),
        () => undefined,
      ),
    [bridge, projectPath, run],
  )

  const copying = { ...useCopy(), isTrusted: status?.approvalPacket?.ok === true }
  const stages = listOf(status?.approvalPacket?.stages).filter(stage => textOf(stage?.id))
  const proved = status?.registryAgents.agents.filter(agent => agent.liveProofStatus === 'live_proved') ?? []
  const agents = status?.registryAgents.agents.filter(agent => agent.installPlan) ?? []
  const installableIds = agents
    .filter(({ installPlan }) => !/fail|block|missing/i.test(installPlan?.preflightStatus ?? ''))
    .map(({ id }) => id)
  if (stages.length + agents.length + proved.length === 0) return null
  return (
    <Group title="More agents">
      {proved.length > 0 && (
        <ProvedAgents
          key={projectPath}
          agents={proved}
          exposure={status?.productExposure}
          projectPath={projectPath}
        />
      )}
      {stages.map(stage => (
        <AcpApprovalStageRow key={stage.id} stage={stage} copying={copying} />
      ))}
      {agents.map(agent => (
        <AcpInstallRow key={agent.id} agent={agent} installableIds={installableIds} copying={copying} />
      ))}
    </Group>
  )
}

interface ProvedAgentsProps {
  agents: AcpRegistryAgent[]
  exposure: unknown
  projectPath: string | undefined
}

/** The last step of an agent's way into the picker. */
function ProvedAgents({ agents, exposure, projectPath }: ProvedAgentsProps) {
  const { bridge } = useWorkbench()
  const { status: written, error, setStatus, act } = useStatusActions<unknown>()
  const approved = approvedAgentsOf(written ?? exposure)
  const isOffered = agents.every(agent => approved.some(({ id }) => id === agent.id))

  async function change(): Promise<void> {
    const answer = await bridge.refreshAcpProductExposure({ cwd: projectPath, approveLiveProved: !isOffered })
    if (answer.exposure) setStatus(answer.exposure)
    const failures = listOf(answer.exposure?.failures).map(failure => asTitle(textOf(recordOf(failure).code)))
    if (!answer.ok) throw new Error(answer.error ?? `${failures.join('. ')}. Run the connection gate again.`)
  }

  return (
    <Row
      dot={isOffered ? 'success' : 'neutral'}
      title={agents.map(({ id, label }) => textOf(label) || id).join(', ')}
      detail={
        isOffered ? 'Offered in this project’s chats' : 'Proved by a live turn, and waiting for your approval'
      }
      controls={
        <Button onClick={() => act(change, 'That could not be saved.')}>
          {isOffered ? 'Withdraw' : 'Offer in chats'}
        </Button>
      }
    >
      <Note tone="danger">{error}</Note>
    </Row>
  )
}

function AcpApprovalStageRow({ stage, copying }: { stage: AcpApprovalStage; copying: Copying }) {
  const { id, approvalRequired, purpose, alternativeCommands = [] } = stage
  const main = stage.command || stage.commands?.[0]
  const button = (copyKey: string, command: string, label: string) => (
    <CopyCommand
      {...{ copying, copyKey, command, label }}
      isSafe={mayCopyStageCommand(stage, command, copying.isTrusted)}
    />
  )
  return (
    <Row
      dot={approvalRequired ? 'warning' : 'success'}
      title={asTitle(id)}
      detail={
        <>
          {stageStatusLine(stage)}
          {purpose && <span className="settings-two-lines">{purpose}</span>}
        </>
      }
      controls={main && button(id, main, approvalRequired ? 'Copy approval' : 'Copy command')}
    >
      {alternativeCommands
        .filter(({ command }) => command)
        .map(({ command = '', label, agentIds }, index) => (
          <div key={command} className="settings-row-controls settings-divided">
            {button(`${id}:${index}`, command, `Copy ${inWords(label || `batch ${index + 1}`)}`)}
            {!!agentIds?.length && <small>Agents {agentIds.join(', ')}</small>}
          </div>
        ))}
    </Row>
  )
}

const AcpInstallRow = ({
  agent,
  installableIds,
  copying,
}: {
  agent: AcpRegistryAgent
  installableIds: readonly string[]
  copying: Copying
}) => (
  <Row
    dot="neutral"
    title={agent.label || agent.id}
    detail={installPlanLine(agent)}
    controls={
      <CopyCommand
        copying={copying}
        copyKey={`install:${agent.id}`}
        command={installCommandOf(agent)}
        label="Copy install"
        isSafe={mayCopyInstallCommand(agent, copying.isTrusted, installableIds)}
      />
    }
  />
)

interface CopyCommandProps {
  copying: Copying
  copyKey: string
  command: string
  label: string
  isSafe: boolean
}

function CopyCommand({
  copying: { copiedKey, copy, isTrusted },
  copyKey,
  command,
  label,
  isSafe,
}: CopyCommandProps) {
  const refusal = isTrusted ? 'Check command' : 'Check packet'
  return (
    <Button title={command} disabled={!isSafe} onClick={() => copy(copyKey, command.trim())}>
      {copiedKey === copyKey ? 'Copied' : isSafe ? label : refusal}
    </Button>
  )
}
