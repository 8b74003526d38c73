/** What a turn of the contract has shown, read from whatever its runner collected. */
import {
  type Fields,
  firstText,
  hasText,
  listOf,
  recordOf,
  textOf,
  trimmedTextOf,
} from '../../base/json/fields'
import { isRecord } from '../../base/json/json'

/** These only draw something in the chat; they don't count as work on this computer. */
const PRESENTATION_TOOL_NAMES = ['present_options', 'present_card', 'options', 'card']

const TEXT_FIELDS = ['content', 'delta', 'text_delta']

export interface ContractTurn {
  /** The chat events, as they arrived. */
  events?: unknown
  receipt?: Fields | null
  final?: string
  timedOut?: boolean
  label?: string
  title?: string
  model?: string
  kind?: string
  prompt?: string
}

export function evidenceOf(turn: ContractTurn) {
  const receipt = turn.receipt ?? receiptForTurnEvents(turn.events)
  const final = hasText(turn.final) ? turn.final : finalTextForTurnEvents(turn.events, receipt)
  return {
    receipt,
    final,
    details: recordOf(receipt?.score_details),
    ...toolCounts(receipt),
    text: [final, JSON.stringify(listOf(turn.events)), JSON.stringify(receipt ?? {})].join('\n'),
  }
}

export const receiptForTurnEvents = (events: unknown): Fields | null =>
  withData(events)
    .map(([event, data]) => event.receipt || data.receipt)
    .find(isRecord) ?? null

export function finalTextForTurnEvents(events: unknown, receipt: Fields | null): string {
  const chunks = withData(events).map(
    ([event, data]) => firstText(event, TEXT_FIELDS) || firstText(data, TEXT_FIELDS),
  )
  return textOf(receipt?.final) || chunks.join('') || presentationText(receipt)
}

export function nuvro2DesktopEventSummary(events: unknown, receipt: Fields | null, finalText: string) {
  const distinct = (pick: (event: Fields, data: Fields) => unknown) => [
    ...new Set(
      withData(events)
        .map(pair => pick(...pair))
        .filter(Boolean),
    ),
  ]
  return {
    eventTypes: distinct((event, data) => event.type || data.type || event.status),
    statuses: distinct((event, data) => event.status || data.status),
    receiptSuccess: receipt?.success,
    receiptWorkspace: receipt?.workspace,
    scoreDetails: receipt?.score_details,
    source: receipt?.source,
    policy: receipt?.policy,
    ...toolCounts(receipt),
    final: finalText.slice(0, 700),
  }
}

const withData = (events: unknown) =>
  listOf(events).map((event): [Fields, Fields] => [recordOf(event), recordOf(recordOf(event).data)])

const presentationEvents = (receipt: Fields | null) =>
  listOf(receipt?.tool_events)
    .map(recordOf)
    .filter(event => PRESENTATION_TOOL_NAMES.includes(firstText(event, ['tool', 'name']).toLowerCase()))

function toolCounts(receipt: Fields | null) {
  const presentationToolEvents = presentationEvents(receipt).length
  return { toolEvents: listOf(receipt?.tool_events).length - presentationToolEvents, presentationToolEvents }
}

const presentationText = (receipt: Fields | null): string =>
  presentationEvents(receipt)
    .map(({ args }) => recordOf(args))
    .flatMap(({ prompt, options }) => [
      trimmedTextOf(prompt),
      ...listOf(options)
        .map(recordOf)
        .map(({ label, message }) => trimmedTextOf(label) || trimmedTextOf(message)),
    ])
    .filter(Boolean)
    .join('\n')
