/** The feed's goal and engines, and what its source can do. */
import type { Fields } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { answered, type FeedAnswer, failed } from './answers'
import { put } from './business/backendCall'
import { goalText, safeEngineId, safeModelId } from './inputs'
import { type Operation, type OperationNeeds, plainRead } from './operation'
import type { KeyedSource } from './source'

export function createSettings(needs: OperationNeeds) {
  const { tool, remote, element } = needs

  const change = (source: KeyedSource, name: string, words: string[], body: object) =>
    source.kind === 'local'
      ? tool.run(source, name, { words: ['set', ...words] })
      : remote(source, `/${name}`, put(body))

  return {
    theme: plainRead(needs, 'theme'),
    settings: plainRead(needs, 'settings'),
    engines: plainRead(needs, 'engines'),

    async setTheme(source, asked) {
      const text = goalText(asked.text)
      return text ? change(source, 'theme', [text], { text }) : failed(400, 'Write a goal first.')
    },

    async setDefaultEngine(source, asked) {
      const [engine, model] = [safeEngineId(asked.engine), safeModelId(asked.model)]
      if (!engine || (asked.model != null && !model)) return failed(400, 'Pick a model.')
      if (!model) return change(source, 'settings', ['default-engine', engine], { default_engine: engine })
      const body = { default_engine: engine, default_model: model }
      const answer = await change(source, 'settings', ['default-model', engine, model], body)
      return mustShow(answer, 'model_in_effect', model, 'This computer could not save that model.')
    },

    async setEveryone(source, { on }) {
      if (typeof on !== 'boolean') return failed(400, 'Pick on or off.')
      const answer = await change(source, 'settings', ['everyone', on ? 'on' : 'off'], { everyone: on })
      return mustShow(answer, 'everyone', on, 'Could not change that. Try again.')
    },

    async abilities(source) {
      if (source.kind === 'cloud') return element.abilities(source)
      // The window needn't know how a talk or a ping is carried out.
      const { talkStream, pingStream, refreshPing, morePing, ...offers } = await tool.abilities(source)
      return answered(offers)
    },
  } satisfies Record<string, Operation>
}

/** An older source accepts settings that it doesn't know. */
function mustShow(answer: FeedAnswer, field: string, wanted: unknown, otherwise: string): FeedAnswer {
  if (!answer.ok) return answer
  const settings: Fields = isRecord(answer.data.settings) ? answer.data.settings : answer.data
  return settings[field] === wanted ? answer : failed(409, otherwise)
}
