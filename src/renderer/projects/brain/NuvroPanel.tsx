import { ChevronRight, FolderX, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { listOf } from '../../../lib/base/json/fields'
import { buildTeamHubModel, type TeamHubRun, taskCountsAsAcceptedProof } from '../../../lib/teamHub/model'
import { deskThreadsOf } from '../../chat/desks'
import { useChatState } from '../../chat/model'
import { useActiveProject, usePlace, useWorkbench } from '../../frame'
import { QuickOrchestratorQueue } from '../../tasks/runs/QuickOrchestratorQueue'
import { ToneDot } from '../../tasks/runs/ToneDot'
import { buildCommanderSupervisorQueueRun, useCommanderSupervisor } from '../../teamHub/commander'
import { Button, EmptyState, IconButton, SectionLoading } from '../../ui'
import { machine } from '../../ui/machine'
import { saveErrorText } from '../../ui/plainErrorText'
import { AddProjectButton } from '../AddProjectButton'
import './brain.css'
import { nextBrainStep, projectBrainHealth, wikiFactReach } from './brainHealth'
import { proofTrailItems } from './proofTrail'
import { BrainDimensionBar, BrainScoreDial } from './score'
import {
  AttachedDocsSection,
  PanelListItem,
  PanelSection,
  PanelTasksSection,
  ProofTrailRow,
} from './sections'
import { shortHomePath } from './shortHomePath'
import { useAttachedDocs } from './useAttachedDocs'
import { type Brain, type LocalProject, useBrain } from './useBrain'

/** The project brain: how well the active project can be picked up, and what goes on in it. */
export function NuvroPanel({ onClose }: { onClose: () => void }) {
  const project = useActiveProject()
  const path = project?.path
  return (
    <>
      <header className="projects-brain-head">
        <h2>Intelligence</h2>
        <small title={path ?? undefined}>{path && shortHomePath(path, machine.home)}</small>
        <IconButton size="small" label="Close panel" icon={<X />} onClick={onClose} />
      </header>
      {path ? (
        <ProjectBrain key={path} project={{ ...project, path }} />
      ) : (
        <EmptyState icon={<FolderX />} title="No folder selected" action={<AddProjectButton />}>
          Choose a project with a folder on this computer to see its score.
        </EmptyState>
      )}
    </>
  )
}

function ProjectBrain({ project }: { project: LocalProject }) {
  const { bridge } = useWorkbench()
  const { brain, reload } = useBrain(project)
  const docs = useAttachedDocs(project.id)
  const [error, setError] = useState('')
  const [isBusy, setBusy] = useState(false)
  if (!brain) return <SectionLoading className="projects-brain" />

  async function attempt(failure: string, work: () => Promise<unknown>): Promise<void> {
    setError('')
    setBusy(true)
    await work().catch(thrown => setError(saveErrorText(thrown, failure)))
    setBusy(false)
  }
  const addNuvro = () =>
    attempt('Could not add Nuvro. Try again.', async () => {
      const { ok, status, error } = await bridge.installProjectNuvroSetup(project.path)
      if (!ok && status !== 'canceled') throw new Error(error)
      await reload()
    })
  const attach = (pick: () => Promise<string[]>) =>
    attempt('Could not attach the document.', async () => {
      const paths = await pick()
      if (paths.length > 0) await docs.attach(paths)
    })

  const { hasSetup, wikiIndexPath, projection, members, isPartial } = brain
  const facts = { hasSetup, projection, isWikiReadable: Boolean(wikiIndexPath), memberCount: members.length }
  const health = projectBrainHealth(facts, Date.now())
  const wiki = wikiFactReach(health, facts)
  return (
    <div className="projects-brain">
      <section>
        <h3>Project brain</h3>
        <div className="projects-brain-score">
          <BrainScoreDial score={health.score} />
          <strong>Score check</strong>
          <p>{nextBrainStep(health)}</p>
        </div>
        <div className="projects-brain-actions">
          {!hasSetup && (
            <Button size="small" look="primary" busy={isBusy} onClick={addNuvro}>
              Add Nuvro
            </Button>
          )}
          <Button size="small" busy={isBusy} onClick={() => attempt('Could not read the project.', reload)}>
            Refresh Nuvro
          </Button>
          {wikiIndexPath && !docs.paths.includes(wikiIndexPath) && (
            <Button
              size="small"
              title="Have this chat read the wiki index"
              onClick={() => attach(async () => [wikiIndexPath])}
            >
              Embed Nuvro
            </Button>
          )}
        </div>
        {(error || isPartial) && (
          <p role="alert">{error || 'Some of this project could not be read, so the score may be low.'}</p>
        )}
        <p className="projects-brain-wiki" role="note" aria-label={wiki.name} title={wiki.title}>
          <ToneDot tone={wiki.reaches ? 'success' : 'warning'} /> {wiki.label}
        </p>
        <details>
          <summary>
            <ChevronRight />
            Why this score
          </summary>
          {health.dimensions.map(dimension => (
            <BrainDimensionBar key={dimension.id} {...dimension} />
          ))}
        </details>
      </section>
      <Work project={project} brain={brain} />
      <section>
        <Team projectId={project.id} members={members} />
        <PanelTasksSection tasks={listOf(projection?.tasks)} />
        <details>
          <summary>
            <ChevronRight />
            Manual context
          </summary>
          <AttachedDocsSection
            paths={docs.paths}
            onAdd={() => attach(async () => (await bridge.pickDoc()).map(({ path }) => path))}
            onRemove={path => attempt('Could not remove the document.', () => docs.remove(path))}
          />
        </details>
      </section>
    </div>
  )
}

/** What runs or waits, and what has been proved. */
function Work({
  project: { id, name, path },
  brain: { projection, members },
}: {
  project: LocalProject
  brain: Brain
}) {
  const workbench = useWorkbench()
  const supervisor = useCommanderSupervisor({ id, path })
  const { runs, trail } = useMemo(() => {
    const { runs } = buildTeamHubModel({
      projects: [{ id, name, path }],
      teamByProject: { [id]: members },
      taskProjection: projection,
    })
    const accepted = listOf(projection?.tasks).filter(taskCountsAsAcceptedProof)
    const acceptedIds = new Set(accepted.map(task => `task:${task.id}`))
    const judged = runs.filter(run => !acceptedIds.has(run.id) && run.validation.state !== 'missing')
    const watched = buildCommanderSupervisorQueueRun(id, supervisor, projection)
    const isWatched = watched && !acceptedIds.has(watched.id)
    return {
      runs: isWatched ? [watched, ...runs.filter(run => run.id !== watched.id)] : runs,
      trail: proofTrailItems(judged, accepted),
    }
  }, [id, name, path, projection, members, supervisor])

  function open(run: TeamHubRun): void {
    const task = projection?.tasks.find(each => `task:${each.id}` === run.id)
    if (task) void deskThreadsOf(workbench).openTaskThread(id, { taskId: task.id, taskTitle: task.title })
    else if (run.id.startsWith('commander-supervisor:')) workbench.panels.open('commander')
    else workbench.navigation.go({ mainView: 'missions' })
  }

  return (
    <>
      <section>
        <h3>Run queue</h3>
        <QuickOrchestratorQueue runs={runs} onOpen={open} />
      </section>
      <section>
        <h3>Learning replay</h3>
        {trail.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows have no id, and no state
          <ProofTrailRow key={index} {...item} />
        ))}
        {trail.length === 0 && <small>Proof of finished work shows here.</small>}
      </section>
    </>
  )
}

function Team({ projectId, members }: { projectId: string } & Pick<Brain, 'members'>) {
  const workbench = useWorkbench()
  const threadId = usePlace(place => place.threadId)
  const activeSlug = useChatState(({ contextByThread }) => contextByThread[threadId]?.teamMember)
  return (
    <PanelSection title="Team" count={members.length} activeSlug={activeSlug}>
      {members.map(({ slug, name }) => (
        <PanelListItem
          key={slug}
          label={name || slug}
          isSelected={slug === activeSlug}
          onSelect={() => deskThreadsOf(workbench).showMemberDesk(projectId, slug)}
        />
      ))}
      {members.length === 0 && <small>No teammates yet.</small>}
    </PanelSection>
  )
}
