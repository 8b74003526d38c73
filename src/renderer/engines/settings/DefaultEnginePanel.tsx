import { CODEX_REASONING_EFFORTS } from '../../../lib/engines/codex/codexSettings'
import { Group, Row, SegmentedChoice, Select } from '../../settings'
import { Disclosure } from '../../ui'
import { codexSpeedModesFor } from '../catalog/modelCatalog'
import { collapseCodexEngines } from '../enginePickerGroups'
import { capitalizeLabel, isCodexEngine, modelProviderOf, reasoningEffortLabel } from '../engineSettings'
import { useEngines, useEnginesState } from '../hooks'
import { cloudEngineOptions, engineOptions } from '../offeredEngines'

/** What new chats begin with. */
export function DefaultEnginePanel() {
  const { setDefaults } = useEngines()
  const { defaults, models, readiness, cloud } = useEnginesState(state => state)
  const provider = modelProviderOf(defaults.backend)
  const engines = [...cloudEngineOptions(cloud), ...engineOptions(readiness)]
  const modelTitle = `${capitalizeLabel(provider ?? '')} model`
  return (
    <Group title="Default engine">
      <Row
        title="New chats begin with"
        controls={
          <Select
            label="Default engine for new chats"
            options={collapseCodexEngines(engines, defaults.backend).map(asOption)}
            value={defaults.backend}
            onChange={backend => setDefaults({ backend })}
          />
        }
      />
      {provider && (
        <Row
          title={modelTitle}
          controls={
            <Select
              label={modelTitle}
              options={models[provider].map(asOption)}
              value={defaults[`${provider}Model`] ?? ''}
              onChange={model => setDefaults({ [`${provider}Model`]: model })}
            />
          }
        />
      )}
      {isCodexEngine(defaults.backend) && <CodexOptions />}
    </Group>
  )
}

function CodexOptions() {
  const { setDefaults } = useEngines()
  const { defaults, catalog } = useEnginesState(state => state)
  const { codexModel, codexReasoningEffort = 'medium', codexSpeedMode = 'standard' } = defaults
  const summary = `${reasoningEffortLabel(codexReasoningEffort)} thinking effort · ${capitalizeLabel(codexSpeedMode)} speed`
  return (
    <Disclosure
      heading={
        <>
          Options <small>{summary}</small>
        </>
      }
    >
      <Row
        title="Thinking effort"
        controls={
          <SegmentedChoice
            label="Thinking effort"
            options={CODEX_REASONING_EFFORTS.map(value => ({ value, label: reasoningEffortLabel(value) }))}
            value={codexReasoningEffort}
            onChange={codexReasoningEffort => setDefaults({ codexReasoningEffort })}
          />
        }
      />
      <Row
        title="Speed"
        controls={
          <SegmentedChoice
            label="Speed"
            options={codexSpeedModesFor(catalog, codexModel).map(value => ({
              value,
              label: capitalizeLabel(value),
            }))}
            value={codexSpeedMode}
            onChange={codexSpeedMode => setDefaults({ codexSpeedMode })}
          />
        }
      />
    </Disclosure>
  )
}

const asOption = <Id extends string>({ id, label }: { id: Id; label: string }) => ({ value: id, label })
