import { type Fields, numberOf, recordOf, textOf } from '../../base/json/fields'
import { type Detector, OWNERS } from './detector'

/** Only the newest score of the listener's noise counts, however old it is. */
export const detectListener: Detector = ({ progress, personName, now }) => {
  const isScore = (row: Fields) =>
    row.status === 'scored' &&
    row.scoreKind === 'noise' &&
    shareOf(row) !== null &&
    !(progressTime(row) > now)
  const [first, latest] = [progress.find(isScore), progress.findLast(isScore)]
  const noiseShare = shareOf(latest) ?? 0
  if (!latest || noiseShare <= 0) return []

  const figure = (name: string) => numberOf(recordOf(latest.noise)[name])
  const [kept, lines, realSpeechKept] = [figure('kept'), figure('noiseLines') ?? 0, figure('realSpeechKept')]
  const noiseLines = lines > 0 ? lines : Math.round(noiseShare * (kept ?? 0))
  return [
    {
      id: 'listener.noise',
      title: 'Ambient listener keeps noise as if it were speech',
      owner: OWNERS.listener,
      events: noiseLines,
      opportunities: kept || null,
      impact: 0.6,
      basis: 'noise lines reach the judge and cost calls; speech is not lost',
      times: [progressTime(latest)],
      evidence: {
        date: latest.date ?? null,
        noiseShare,
        keptLines: kept,
        noiseLines,
        sessions: figure('sessions'),
        first: first === latest ? null : shareOf(first),
      },
      guard: {
        name: 'real speech kept',
        value: { realSpeechKept, realHeard: figure('realHeard') },
        rule:
          realSpeechKept !== null && realSpeechKept < 0.9
            ? 'WARNING: real speech kept is below 90 percent'
            : 'real speech kept must stay at or above its current value',
      },
      firstCheck:
        "Run the ambient listener's noise replay on the saved logs and read the top repeated lines in the noise bucket; add a drop rule only if real speech kept does not fall.",
      source: 'ambient/progress.jsonl',
      proofNeeds: `${personName} must run Ambient mode with the microphone on.`,
    },
  ]
}

const shareOf = (row: Fields | undefined) => numberOf(recordOf(row?.noise).noiseShare)

/** NaN if the row has no time. */
const progressTime = ({ at, date }: Fields): number => Date.parse(textOf(at || date))
