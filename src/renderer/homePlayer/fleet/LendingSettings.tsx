import { useEffect, useState } from 'react'
import { answerOrRefuse } from '../../../lib/base/answers'
import type { LocalBusinessList, Project } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { statusLine } from '../../members/homePlayer/homeTexts'
import { Badge, Group, Note, Row } from '../../settings'
import { Button, useStableCallback } from '../../ui'
import { useHomePlayerStatus } from '../homeStatus'
import { DraftingTasks } from './DraftingTasks'

const PURPOSE =
  "Olni can write drafts for your business's tasks on this computer, one at a time and only when you ask."

/** The settings for lending this computer to the open project's business. */
export function LendingSettings() {
  const project = useActiveProject()
  return project?.path && project.kind !== 'cloud' ? (
    <ProjectLending key={project.id} project={project} />
  ) : null
}

function ProjectLending({ project: { id: projectId, name } }: { project: Project }) {
  const { bridge, projects } = useWorkbench()
  const [known, setKnown] = useState<Partial<LocalBusinessList>>()
  const model = useHomePlayerStatus()
  const [isLent, setLent] = useState(false)
  const [linking, setLinking] = useState<string>()
  const [failure, setFailure] = useState<string>()

  const load = useStableCallback(async () => setKnown(await answerOrRefuse(bridge.listLocalBusinesses)))
  useEffect(() => void load(), [load])
  // Only needed for a badge.
  useEffect(
    () =>
      void bridge.getLocalFleetMembership().then(
        ({ allowed }) => setLent(allowed),
        () => {},
      ),
    [bridge],
  )

  async function connect(businessId: string): Promise<void> {
    setLinking(businessId)
    setFailure((await answerOrRefuse(() => bridge.linkLocalBusiness({ projectId, businessId }))).error)
    await Promise.all([load(), projects.load()])
    setLinking(undefined)
  }

  const own = known?.bindings?.find(row => row.projectId === projectId && row.status === 'authorized')
  const { businesses = [], error } = known ?? {}
  return (
    <Group
      title="Drafting for a business"
      aside={known && !own && isLent && <Badge>This computer is lent</Badge>}
    >
      {own ? (
        <DraftingTasks projectId={projectId} business={own.binding.name} />
      ) : (
        <Row
          dot="neutral"
          title={
            known?.ok ? `${name} is not connected to a business` : known ? 'Not available now' : 'Checking…'
          }
          detail={
            error ?? (known && businesses.length === 0 ? `${PURPOSE} Your account belongs to none.` : PURPOSE)
          }
          controls={
            <>
              {error && <Button onClick={load}>Try again</Button>}
              {businesses.map(({ businessId, name }) => (
                <Button key={businessId} busy={linking === businessId} onClick={() => connect(businessId)}>
                  Connect to {name}
                </Button>
              ))}
            </>
          }
        />
      )}
      {!own && model?.state === 'unsupported' && <Note>{statusLine(model)}</Note>}
      <Note tone="danger">{failure}</Note>
    </Group>
  )
}
