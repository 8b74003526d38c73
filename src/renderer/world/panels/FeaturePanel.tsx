import { useRef } from 'react'
import { useStore } from 'zustand'
import type { WorldFeature, WorldFeatureSection } from '../../../types'
import { Button } from '../../ui'
import { FEATURES_PER_PAGE, featureDraftKey, LONGEST_REQUEST } from '../model/featurePlaces'
import { ready } from '../model/freshness'
import { labelOf, membersOf } from '../model/team'
import { ChatError, Note, type OfVisit, Pages, Problem, RequestField, Row, WhenRead } from './parts'

const WITHOUT_TEXT: Record<WorldFeatureSection['status'], string> = {
  read: 'File is empty.',
  'not-observed': 'File not observed.',
  omitted: 'Omitted due to size limit.',
  unavailable: 'File unavailable.',
}

export function FeaturePanel({ visit }: OfVisit) {
  const { features } = visit
  const { places, folders, page, selected } = useStore(features.state)
  if (selected) return <Feature visit={visit} feature={selected} />
  const others = folders.filter(
    folder => !ready(places)?.features.some(({ key }) => key.split('/')[0] === folder),
  )
  return (
    <>
      <WhenRead
        reading={places}
        loading="Reading feature places…"
        unavailable="Feature places could not be read. They need a project that is a git repository of its own."
      >
        {found => (
          <>
            {found.features.length === 0 && (
              <Note>
                No features yet. Each folder in nuvro/features with an idea.md gets a bed in the garden.
              </Note>
            )}
            {found.capped && <Note>There are more features than can be shown.</Note>}
            {(found.missing || found.unsafe) && <Note>Some files are gone, or are not safe to read.</Note>}
            <Pages items={found.features} perPage={FEATURES_PER_PAGE} page={page} onTurn={features.turnTo}>
              {feature => (
                <Row key={feature.key} title={feature.key} onChoose={() => features.open(feature)}>
                  <p>{feature.files.join(' · ')}</p>
                </Row>
              )}
            </Pages>
          </>
        )}
      </WhenRead>
      {places.status !== 'loading' && others.length > 0 && (
        <p className="world-note">Folders without a place: {others.join(', ')}</p>
      )}
      <div className="world-line">
        <Button size="small" onClick={features.loadFeaturePlaces}>
          Refresh feature places
        </Button>
      </div>
    </>
  )
}

function Feature({ visit, feature }: OfVisit & { feature: WorldFeature }) {
  const { features, around } = visit
  const { context, passageProblem } = useStore(features.state)
  const { drafts, isOpeningChat } = useStore(around.state)
  const members = membersOf(useStore(visit.team.state))
  const memberKey = featureDraftKey(feature, 'member')
  const chosen = members.find(({ slug }) => slug === drafts[memberKey])
  return (
    <>
      <div className="world-line">
        <h3>{feature.key}</h3>
        <Button size="small" onClick={() => features.open()}>
          All features
        </Button>
        <Button size="small" onClick={() => features.readFeatureContext(feature)}>
          Read again
        </Button>
      </div>
      <WhenRead
        reading={context}
        loading="Reading the feature’s files…"
        unavailable="The feature’s files could not be read."
      >
        {({ sections, incomplete }) => (
          <>
            {sections.map(section => (
              <FeatureFileSection
                key={`${section.feature}/${section.file}`}
                section={section}
                onAdd={passage => features.addPassage(feature, section, passage)}
              />
            ))}
            {incomplete && <Note>Not every file of this project’s features is shown.</Note>}
          </>
        )}
      </WhenRead>
      <div className="world-request">
        <Problem text={passageProblem} />
        <RequestField visit={visit} draftKey={featureDraftKey(feature, 'text')} maxLength={LONGEST_REQUEST} />
        <div className="world-line">
          <select
            className="world-field"
            aria-label="Teammate"
            value={chosen?.slug ?? ''}
            onChange={({ target }) => around.writeDraft(memberKey, target.value)}
          >
            <option value="">Choose a teammate</option>
            {members.map(member => (
              <option key={member.slug} value={member.slug}>
                {labelOf(member, members)}
              </option>
            ))}
          </select>
          <Button
            look="primary"
            disabled={!chosen}
            busy={isOpeningChat}
            onClick={() => chosen && features.sendFeatureRequest(feature, chosen)}
          >
            Open with request
          </Button>
        </div>
        <ChatError visit={visit} />
      </div>
    </>
  )
}

function FeatureFileSection({
  section,
  onAdd,
}: {
  section: WorldFeatureSection
  onAdd(passage: string): void
}) {
  const block = useRef<HTMLParagraphElement>(null)
  const { feature, file, status, text } = section

  function selectedPassage(): string {
    const selection = getSelection()
    const isInside =
      selection && [selection.anchorNode, selection.focusNode].every(end => block.current?.contains(end))
    return isInside && text?.includes(String(selection)) ? String(selection) : ''
  }

  return (
    <section className="world-file">
      <h3>
        {feature}/{file}
      </h3>
      <p ref={block} className={text ? 'world-text' : 'world-note'}>
        {text || WITHOUT_TEXT[status]}
      </p>
      {text && (
        <Button
          size="small"
          onMouseDown={event => event.preventDefault()}
          onClick={() => onAdd(selectedPassage())}
        >
          Add selected passage to request
        </Button>
      )}
    </section>
  )
}
