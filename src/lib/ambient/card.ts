/** The card of a listening session, made of its latest status and of what the card knew before. Pages may import this. */
import type { AmbientCard, AmbientJob, NightModeStatus } from '../../types'
import { numberOf } from '../base/json/fields'
import { collapseSpaces } from '../base/text/plainText'

type Heard = NonNullable<NightModeStatus['ambient']>
type Line = Heard['lastLines'][number]

export function ambientMicProblem(mic?: Heard['mic']): string {
  const message = mic?.message?.trim()
  if (mic?.status === 'transcription_error') return message || "Audio couldn't be transcribed. Please repeat."
  return mic?.status === 'deaf' || mic?.status === 'restarting' ? message || "can't hear the mic" : ''
}

export const isAmbientLive = (status?: NightModeStatus): boolean =>
  status?.state === 'listening' || status?.state === 'starting'

export function ambientCardStatus(status: NightModeStatus): AmbientCard['status'] {
  if (!isAmbientLive(status)) return 'ended'
  return ambientMicProblem(status.ambient?.mic) ? 'mic' : status.quiet ? 'quiet' : 'listening'
}

export function buildAmbientCard(
  status: NightModeStatus,
  previous?: AmbientCard,
  now = Date.now(),
): AmbientCard {
  const { mic, lastLines, ideas, autoActions, answerItems, jobs }: Partial<Heard> = status.ambient ?? {}
  const cardStatus = ambientCardStatus(status)
  const hasEnded = cardStatus === 'ended'
  const actions = autoActions
    ?.map(action => ({ ...action, label: cardText(action.label), heard: cardText(action.heard) }))
    .filter(({ label }) => label)
  return {
    status: cardStatus,
    privateMode: Boolean(status.privateMode ?? previous?.privateMode),
    progressLine: status.progressLine ?? previous?.progressLine ?? '',
    micMessage: ambientMicProblem(mic),
    preset: status.preset ?? previous?.preset ?? 'ambient',
    startedAt: status.startedAt || previous?.startedAt || null,
    updatedAt: now,
    endedAt: hasEnded ? (previous?.endedAt ?? now) : null,
    livePath: status.livePath ?? previous?.livePath ?? null,
    dir: status.dir ?? previous?.dir ?? null,
    date: status.date ?? previous?.date ?? null,
    review: status.review ?? previous?.review ?? null,
    reviewOnly: Boolean(status.reviewOnly),
    linesHeard: numberOf(status.linesHeard) ?? previous?.linesHeard ?? 0,
    answers: numberOf(status.answers) ?? previous?.answers ?? 0,
    thoughts: numberOf(status.deep?.ticks) ?? previous?.thoughts ?? 0,
    creditsSpent: numberOf(status.creditsSpent) ?? previous?.creditsSpent ?? null,
    lastLines: lastLines?.length ? lastFew(lastLines) : (previous?.lastLines ?? []),
    displayLines: lastLines?.length
      ? lastFew(joinTranscriptFragments(lastLines))
      : (previous?.displayLines ?? previous?.lastLines ?? []),
    ideas: ideas?.length
      ? ideas
          .slice(0, 3)
          .map(({ title, why }) => ({ title: cardText(title), why: cardText(why) }))
          .filter(({ title }) => title)
      : (previous?.ideas ?? []),
    autoActions: (actions ?? previous?.autoActions ?? []).map(action => ({
      ...action,
      undoable: action.undoable && !hasEnded,
    })),
    answerItems:
      answerItems?.flatMap(({ id, label, line }) =>
        id ? { id, label: cardText(label), line: cardText(line) } : [],
      ) ??
      previous?.answerItems ??
      [],
    jobs:
      jobs && (jobs.length > 0 || !hasEnded)
        ? jobs
            .map(job =>
              cardJob(
                job,
                previous?.jobs.find(({ id }) => id === job.id),
              ),
            )
            .filter(({ id, title }) => id && title)
        : (previous?.jobs ?? []),
  }
}

export function ambientCardChanged(previous?: AmbientCard, next?: AmbientCard): boolean {
  const shown = (card: AmbientCard) => JSON.stringify({ ...card, updatedAt: 0, dir: null, date: null })
  return !previous || (next !== undefined && shown(previous) !== shown(next))
}

/** Joins the pieces in which a sentence is often heard. */
export function joinTranscriptFragments(lines: readonly Line[], gapMs = 3000): Line[] {
  const joined: Line[] = []
  let before = Number.NaN
  for (const line of lines) {
    const [text, last, at] = [collapsed(line.text), joined.at(-1), Date.parse(line.at)]
    if (!text) continue
    if (last && !/[.?!…]["'”)\]]*$/.test(last.text) && at >= before && at - before <= gapMs)
      last.text += ` ${text}`
    else joined.push({ at: line.at, text })
    before = at
  }
  return joined
}

const collapsed = (text: unknown) => collapseSpaces(String(text ?? ''))

const cardText = (text: unknown) => collapsed(text).slice(0, 160)

const lastFew = (lines: readonly Line[]) =>
  lines
    .slice(-4)
    .map(({ at = '', text }) => ({ at, text: cardText(text) }))
    .filter(({ text }) => text)

/** Fields that a status tells only while it knows them. */
const REMEMBERED = [
  'result',
  'proof',
  'taskStatus',
  'completedAt',
  'taskId',
  'owner',
  'engine',
  'model',
] as const

const cardJob = (job: AmbientJob, before?: AmbientJob): AmbientJob => ({
  id: job.id,
  status: job.status,
  outcomeId: job.outcomeId ?? '',
  title: cardText(job.title),
  line: cardText(job.line),
  probability: job.probability ?? null,
  estimateCredits: job.estimateCredits ?? null,
  actualCredits: job.actualCredits ?? null,
  approvalRequired: Boolean(job.approvalRequired),
  error: job.error || null,
  ...Object.fromEntries(
    REMEMBERED.map(field => [field, (field in job ? job[field] : before?.[field]) ?? null]),
  ),
})
