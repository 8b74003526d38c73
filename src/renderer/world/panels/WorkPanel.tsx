import { useStore } from 'zustand'
import { isUuid } from '../../../lib/base/text/identifiers'
import type { WorkPlace } from '../../../lib/world/view/workPlaces'
import { Button } from '../../ui'
import { membersOf, nameOf } from '../model/team'
import { ChatError, Note, type OfVisit, Pages, Row, WhenRead } from './parts'

const TASKS_PER_PAGE = 8

export function WorkPanel({ visit }: OfVisit) {
  const { work } = visit
  const { snapshot, page, selected, proof } = useStore(work.state)
  const members = membersOf(useStore(visit.team.state))
  const isOpening = useStore(visit.around.state, state => state.isOpeningChat)
  const claimant = members.find(({ slug }) => slug === selected?.claimedBy)
  const standing = ({ id, status, claimedBy }: WorkPlace) =>
    [claimedBy ? `claimed by ${nameOf(members, claimedBy)}` : status, ...(isUuid(id) ? [] : [id])].join(' · ')

  return (
    <>
      {selected ? (
        <>
          <h3>{selected.title}</h3>
          <p className="world-note">{standing(selected)}</p>
          <WhenRead
            reading={proof}
            loading="Reading the recorded proof…"
            unavailable="The recorded proof could not be read. The task may have changed."
          >
            {found => (
              <>
                {found.proof ? (
                  <p className="world-text">{found.proof}</p>
                ) : (
                  <Note>No proof is recorded yet.</Note>
                )}
                {found.truncated && <Note>This is only its beginning.</Note>}
              </>
            )}
          </WhenRead>
        </>
      ) : (
        <WhenRead
          reading={snapshot}
          loading="Reading project work…"
          unavailable="Project work could not be read."
        >
          {({ places, incomplete }) => (
            <>
              {places.length === 0 && <Note>No tasks yet.</Note>}
              {incomplete && <Note>Some tasks could not be shown.</Note>}
              <Pages items={places} perPage={TASKS_PER_PAGE} page={page} onTurn={work.turnTo}>
                {task => (
                  <Row key={task.id} title={task.title} onChoose={() => work.select(task)}>
                    <p>{standing(task)}</p>
                  </Row>
                )}
              </Pages>
            </>
          )}
        </WhenRead>
      )}
      <div className="world-line">
        {selected && claimant && (
          <Button
            size="small"
            look="primary"
            busy={isOpening}
            onClick={() => work.openTaskClaimant(selected, claimant)}
          >
            Open with {claimant.name}
          </Button>
        )}
        {selected && (
          <Button size="small" onClick={() => work.select()}>
            All tasks
          </Button>
        )}
        <Button size="small" onClick={work.loadWork}>
          Refresh project work
        </Button>
      </div>
      <ChatError visit={visit} />
    </>
  )
}
