import { useReducer, useRef } from 'react'
import { messageOf } from '../../../lib/base/errors'
import type { Backend, CodexSpeedMode } from '../../../types'
import type { EngineDefaults } from '../../chat/model'
import { Menu, MenuChoice, MenuChoices, MenuHeading, MenuLine, SubMenu } from '../../ui'
import type { OfferedModels, PickerModel } from '../catalog/offeredModels'
import { CLAUDE_EFFORTS } from '../engineDefaults'
import { engineDisplayLabel } from '../engineNames'
import {
  type EngineOption,
  groupEnginesForPicker,
  hasLocalEngineNeedingSetup,
  otherClaude,
  splitClaudeModels,
  splitGptModels,
} from '../enginePickerGroups'
import {
  capitalizeLabel,
  isCodexEngine,
  type ModelProvider,
  modelLabelOf,
  modelProviderOf,
  reasoningEffortLabel,
} from '../engineSettings'
import './enginePicker.css'
import { CODEX_REASONING_EFFORTS } from '../../../lib/engines/codex/codexSettings'
import { PickerButton } from './PickerButton'
import { noWork, pickerWork } from './pickerWork'

export interface EnginePickerProps {
  engines: readonly EngineOption[]
  models: OfferedModels
  /** The speeds of the chosen Codex model. */
  speedModes: readonly CodexSpeedMode[]
  choice: EngineDefaults
  /** What it rejects with is shown to the person. */
  onChange: (change: Partial<EngineDefaults>) => unknown
  /** Which engines can run is being found out. */
  isChecking?: boolean
  disabled?: boolean
  onOpen?: () => void
}

const CLAUDE_WAYS: { readonly [Engine in Backend]?: string } = {
  claude: 'Starts anew for each message; has plan mode',
  'claude-acp': 'Stays running; has a thinking effort',
}

/** Who answers the next message: the engine, its model, and how it works. */
export function EnginePicker({ onChange, disabled, onOpen, ...offer }: EnginePickerProps) {
  const { choice, models } = offer
  const [work, tell] = useReducer(pickerWork, noWork)
  const lastChange = useRef(0)

  async function change(settings: Partial<EngineDefaults>): Promise<void> {
    const id = ++lastChange.current
    tell({ type: 'start', id })
    try {
      await onChange(settings)
    } catch (error) {
      tell({ type: 'fail', id, message: messageOf(error) })
    }
    tell({ type: 'finish', id })
  }

  const provider = modelProviderOf(choice.backend)
  const modelId = provider && choice[`${provider}Model`]
  const engineName = engineDisplayLabel(choice.backend)
  const modelName = provider && modelId && modelLabelOf(models[provider], modelId)
  return (
    <div className="engines-picker">
      <Menu
        side="top"
        onOpenChange={isOpen => isOpen && onOpen?.()}
        trigger={
          <PickerButton
            disabled={disabled}
            busy={work.kind === 'working' || work.kind === 'workingFailed'}
            aria-label={`Engine: ${engineName}${modelName ? `, ${modelName}` : ''}`}
            detail={modelName}
          >
            {engineName}
          </PickerButton>
        }
      >
        <div className="engines-picker-columns">
          <div>
            <Engines {...offer} onChange={change} />
          </div>
          {provider && (
            <div>
              <Models
                provider={provider}
                models={models[provider]}
                selected={modelId}
                onChange={id => change({ [`${provider}Model`]: id })}
              />
              <Workings {...offer} onChange={change} />
            </div>
          )}
        </div>
      </Menu>
      {work.message && <p role="alert">{work.message}</p>}
    </div>
  )
}

type SectionProps = Omit<EnginePickerProps, 'disabled'>

function Engines({ engines, choice, isChecking, onChange }: SectionProps) {
  // Where nothing is known to run, hiding the rest would leave no choice.
  const showAll = !engines.some(({ ready }) => ready)
  const aside = otherClaude(choice.backend)
  const listed = engines.filter(({ id }) => id !== aside)
  const { cloud, local } = groupEnginesForPicker(listed, choice.backend, showAll)
  const all = groupEnginesForPicker(engines, choice.backend, true)
  const others = [...all.cloud, ...all.local].filter(
    ({ id }) => ![...cloud, ...local].some(it => it.id === id),
  )
  const rows = (options: EngineOption[]) => (
    <MenuChoices<Backend> value={choice.backend} onChange={backend => onChange({ backend })}>
      {options.map(({ id, label, ready, detail }) => (
        <MenuChoice
          key={id}
          value={id}
          disabled={ready === false && id !== choice.backend}
          detail={readinessNote(ready, detail, isChecking) ?? (id === aside ? CLAUDE_WAYS[id] : undefined)}
        >
          {label}
        </MenuChoice>
      ))}
    </MenuChoices>
  )
  return (
    <>
      {cloud.length > 0 && (
        <>
          <MenuHeading>Cloud</MenuHeading>
          {rows(cloud)}
        </>
      )}
      <MenuHeading>On this computer</MenuHeading>
      {rows(local)}
      {others.length > 0 && (
        <SubMenu
          label="More engines"
          detail={hasLocalEngineNeedingSetup(others) ? 'Some need setup first' : undefined}
        >
          {rows(others)}
        </SubMenu>
      )}
    </>
  )
}

function readinessNote(ready: boolean | undefined, detail = '', isChecking = false): string | undefined {
  if (ready) return undefined
  if (ready === false) return detail || 'Needs setup'
  return isChecking ? 'Checking…' : 'Checked when used'
}

interface ModelsProps {
  provider: ModelProvider
  models: readonly PickerModel[]
  selected: string | undefined
  onChange: (modelId: string) => void
}

function Models({ provider, models, selected = '', onChange }: ModelsProps) {
  const { current, older } = splitModels(provider, models, selected)
  const rows = (shown: readonly PickerModel[]) => (
    <MenuChoices value={selected} onChange={onChange}>
      {shown.map(({ id, label, isNew }) => (
        <MenuChoice key={id} value={id}>
          {label}
          {isNew && <span className="engines-picker-new">New</span>}
        </MenuChoice>
      ))}
    </MenuChoices>
  )
  return (
    <>
      <MenuHeading>Model</MenuHeading>
      {rows(current)}
      {older.length > 0 && <SubMenu label="Older models">{rows(older)}</SubMenu>}
    </>
  )
}

function splitModels(provider: ModelProvider, models: readonly PickerModel[], selected: string) {
  if (provider === 'claude') return splitClaudeModels(models, selected)
  return provider === 'codex' ? splitGptModels(models, selected) : { current: models, older: [] }
}

/** How hard the engine thinks, and how fast it answers. */
function Workings({ choice, models, speedModes, onChange }: SectionProps) {
  const { backend, codexModel, codexReasoningEffort = 'medium', codexSpeedMode = 'standard' } = choice
  if (isCodexEngine(backend)) {
    const known = models.codex.find(({ id }) => id === codexModel)?.efforts
    return (
      <>
        <MenuLine />
        <Setting
          label="Thinking effort"
          nameOf={reasoningEffortLabel}
          values={CODEX_REASONING_EFFORTS.filter(effort => known?.includes(effort) ?? true)}
          value={codexReasoningEffort}
          onChange={effort => onChange({ codexReasoningEffort: effort })}
        />
        <Setting
          label="Speed"
          nameOf={capitalizeLabel}
          values={speedModes}
          value={speedModes.includes(codexSpeedMode) ? codexSpeedMode : 'standard'}
          onChange={mode => onChange({ codexSpeedMode: mode })}
        />
      </>
    )
  }
  const { claudeModel, claudeEffortByModel } = choice
  if (backend !== 'claude-acp' || !claudeModel) return null
  return (
    <>
      <MenuLine />
      <Setting
        label="Thinking effort"
        nameOf={reasoningEffortLabel}
        values={CLAUDE_EFFORTS}
        value={claudeEffortByModel?.[claudeModel] ?? 'medium'}
        onChange={effort =>
          onChange({ claudeEffortByModel: { ...claudeEffortByModel, [claudeModel]: effort } })
        }
      />
    </>
  )
}

interface SettingProps<Value extends string> {
  label: string
  nameOf: (value: string) => string
  values: readonly Value[]
  value: Value
  onChange: (value: Value) => void
}

const Setting = <Value extends string>({ label, nameOf, values, value, onChange }: SettingProps<Value>) => (
  <SubMenu label={label} detail={nameOf(value)}>
    <MenuChoices value={value} onChange={onChange}>
      {values.map(each => (
        <MenuChoice key={each} value={each}>
          {nameOf(each)}
        </MenuChoice>
      ))}
    </MenuChoices>
  </SubMenu>
)
