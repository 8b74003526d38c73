/** Where a listening session's card and its spoken answers stand among the messages of a chat. */
import type { AmbientCard, AmbientJob, Message, NightModeStatus } from '../../types'
import { buildAmbientCard, isAmbientLive } from './card'

export interface AmbientAnswer {
  lane: 'fast' | 'deep'
  text: string
  at: string
}

/** The session's answers that aren't placed yet. A private session shows none. */
export function newAmbientAnswers(
  { privateMode, startedAt, ambient }: NightModeStatus,
  placed: { fastAt?: string; deepAt?: string } = {},
): AmbientAnswer[] {
  const answers: AmbientAnswer[] = [
    { lane: 'fast', text: ambient?.fast?.said ?? '', at: ambient?.fast?.saidAt ?? '' },
    { lane: 'deep', text: ambient?.deepSaid?.text ?? '', at: ambient?.deepSaid?.at ?? '' },
  ]
  return answers
    .filter(
      ({ lane, text, at }) =>
        !privateMode && text && at && at !== placed[`${lane}At`] && at >= (startedAt ?? ''),
    )
    .map(answer => ({ ...answer, text: answer.text.slice(0, 4000) }))
}

export const ambientCardWriteDue = (lastWriteMs: number | undefined, now: number, gapMs = 3000): boolean =>
  !lastWriteMs || now - lastWriteMs >= gapMs

export function findAmbientCardIndex(
  messages: readonly Message[],
  { cardMessageId, startedAt }: { cardMessageId?: string; startedAt: string | null },
): number {
  const byId = messages.findIndex(({ id }) => id === cardMessageId)
  if (byId >= 0 || !startedAt) return byId
  const bySession = messages.findIndex(({ ambientCard }) => ambientCard?.startedAt === startedAt)
  return bySession >= 0
    ? bySession
    : messages.findLastIndex(({ ambientCard }) => ambientCard && !ambientCard.startedAt)
}

export interface CardNews {
  card: AmbientCard
  cardMessageId?: string
  newCardMessageId: string
  answers: readonly AmbientAnswer[]
  /** One id for each answer. */
  answerIds: readonly string[]
  nowMs: number
}

export function upsertAmbientCardMessage(known: readonly Message[], news: CardNews) {
  const { card, cardMessageId, newCardMessageId, answers, answerIds, nowMs } = news
  const said = { role: 'assistant', createdAt: nowMs } as const
  const cardIndex = findAmbientCardIndex(known, { cardMessageId, startedAt: card.startedAt })
  const cardMessage: Message = {
    ...(known[cardIndex] ?? { ...said, id: newCardMessageId, meta: { kind: 'ambient' } }),
    ambientCard: card,
  }
  const messages = cardIndex < 0 ? [...known, cardMessage] : known.with(cardIndex, cardMessage)
  const before = messages.length
  for (const [index, { text, at }] of answers.entries())
    if (!messages.some(({ ambientAt }) => ambientAt === at))
      messages.push({ ...said, id: answerIds[index]!, text, ambientAt: at, meta: { kind: 'ambient_answer' } })
  return { messages, cardMessage, appended: messages.slice(before), cardIndex }
}

/** Work outlives the session in which it was heard, and that session's card still shows its outcome. */
export function applyAmbientJobUpdates(
  messages: readonly Message[],
  updates: readonly AmbientJob[],
  projectPath: string,
) {
  const own = updates.filter(update => projectPath && update.projectPath === projectPath && update.taskId)
  return changeCards(messages, card => {
    // A live card takes its jobs from the status, which also knows whether they can be approved.
    if (card.status !== 'ended') return card
    const jobs = card.jobs?.map(job => {
      const update = own.find(
        ({ id, taskId, sessionAt }) => sessionAt === card.startedAt && id === job.id && taskId === job.taskId,
      )
      const news = Object.entries(update ?? {}).filter(
        ([field, value]) => value !== undefined && field !== 'sessionAt' && field !== 'projectPath',
      )
      return { ...job, ...Object.fromEntries(news) }
    })
    return JSON.stringify(jobs) === JSON.stringify(card.jobs) ? card : { ...card, jobs }
  })
}

/** After a quit, a card may still say that the microphone is on, as no window saw its session end. */
export const endAbandonedCards = (messages: readonly Message[], status: NightModeStatus) =>
  changeCards(messages, card =>
    card.status === 'ended' || (isAmbientLive(status) && card.startedAt === (status.startedAt ?? null))
      ? card
      : buildAmbientCard({ ok: true, state: 'idle' }, card, card.updatedAt),
  )

function changeCards(known: readonly Message[], change: (card: AmbientCard) => AmbientCard) {
  const messages = known.map(message => {
    const ambientCard = message.ambientCard && change(message.ambientCard)
    return ambientCard === message.ambientCard ? message : { ...message, ambientCard }
  })
  return { messages, updatedMessages: messages.filter((message, index) => message !== known[index]) }
}
