/** The features in the village's garden, and the request that the person puts together from their files. */
import { createStore } from 'zustand/vanilla'
import { FEATURES_PREFIX } from '../../../lib/world/featureKeys'
import { FEATURE_SPOTS } from '../../../lib/world/scene/village'
import type { WorldFeature, WorldFeatureSection, WorldMember } from '../../../types'
import { createAttempts, LOADING, type Reading, readWhile, ready } from './freshness'
import type { Surroundings } from './surroundings'
import { membersOf, type Team } from './team'

export const FEATURES_PER_PAGE = FEATURE_SPOTS.length
export const LONGEST_REQUEST = 1800

interface FeaturesState {
  places: Reading<{ features: WorldFeature[] } & Record<'omitted' | 'missing' | 'unsafe' | 'capped', boolean>>
  /** All folders, including those that are no place. */
  folders: string[]
  page: number
  /** An object of `places`, so that a feature of an earlier read never counts as selected. */
  selected?: WorldFeature
  context?: Reading<{ sections: WorldFeatureSection[]; incomplete: boolean }>
  passageProblem: string
}

export const featureDraftKey = ({ key }: WorldFeature, part: 'text' | 'member'): string =>
  `feature:${key}:${part}`

export function createFeaturePlaces(around: Surroundings, team: Team) {
  const { bridge, projectId, whileShown } = around
  const state = createStore<FeaturesState>(() => ({
    places: LOADING,
    folders: [],
    page: 0,
    passageProblem: '',
  }))
  const next = { places: createAttempts(), context: createAttempts(), passage: createAttempts() }
  const isSelected = (feature: WorldFeature) => state.getState().selected === feature

  async function loadFeaturePlaces(): Promise<void> {
    state.setState({ places: LOADING, page: 0, selected: undefined, context: undefined })
    const isCurrent = next.places(whileShown())
    await Promise.all([
      readWhile(
        isCurrent,
        () => bridge.worldLocalFeatures(projectId),
        places => state.setState({ places }),
      ),
      readWhile(
        isCurrent,
        () => bridge.worldFeatureFolders(projectId),
        found => state.setState({ folders: ready(found)?.folders ?? [] }),
      ),
    ])
  }

  function readFeatureContext(feature: WorldFeature): Promise<void> {
    state.setState({ context: LOADING, passageProblem: '' })
    return readWhile(
      next.context(whileShown(() => isSelected(feature))),
      () => bridge.worldLocalFeatureContext(projectId, feature),
      context => state.setState({ context }),
    )
  }

  /** Quotes a passage only if the file still holds what is shown. */
  async function addPassage(
    feature: WorldFeature,
    section: WorldFeatureSection,
    passage: string,
  ): Promise<void> {
    const tell = (passageProblem: string) => state.setState({ passageProblem })
    const key = featureDraftKey(feature, 'text')
    const draft = around.draftOf(key)
    const text = `${draft && `${draft}\n\n`}From ${FEATURES_PREFIX}${section.feature}/${section.file}:\n${passage}`
    if (!passage.trim()) return tell('Select text from this file first.')
    if (text.length > LONGEST_REQUEST)
      return tell('The passage is too long for this request. Select less text.')
    tell('')
    const { context } = state.getState()
    const isCurrent = next.passage(
      whileShown(
        () => isSelected(feature) && state.getState().context === context && around.draftOf(key) === draft,
      ),
    )
    if (!isCurrent()) return
    const answer = await bridge.worldLocalFeatureContext(projectId, feature).catch(() => undefined)
    if (!isCurrent()) return
    if (!answer) return tell('The file could not be checked. Try again.')
    const fresh =
      answer.ok &&
      answer.sections.find(other => other.feature === section.feature && other.file === section.file)
    if (fresh && fresh.text === section.text) around.writeDraft(key, text)
    else tell('The file changed or could not be read. Read the feature context again.')
  }

  function sendFeatureRequest(feature: WorldFeature, member: WorldMember): Promise<void> {
    const { key, files } = feature
    const text = around.draftOf(featureDraftKey(feature, 'text'))
    return around.openChat(member, {
      holds: () => isSelected(feature) && membersOf(team.state.getState()).includes(member),
      request: {
        kind: 'request',
        text: `Feature: ${FEATURES_PREFIX}${key}\n\n${text}`,
        origin: { kind: 'feature', key, member: member.slug, text },
      },
      check: {
        async confirm() {
          const answer = await bridge.worldLocalFeatures(projectId)
          return (
            answer.ok &&
            answer.features.some(other => other.key === key && other.files.join() === files.join())
          )
        },
        otherwise: 'Feature or teammate could not be confirmed. Refresh feature places and try again.',
      },
    })
  }

  return {
    state,
    loadFeaturePlaces,
    readFeatureContext,
    addPassage,
    sendFeatureRequest,
    turnTo: (page: number) => state.setState({ page }),

    open(feature?: WorldFeature): void {
      state.setState({ selected: feature, context: undefined })
      around.show({ kind: 'features' })
      if (feature) void readFeatureContext(feature)
    },
  }
}
