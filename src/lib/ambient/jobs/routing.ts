/** What a job's words decide: who gets it, and whether the person must say yes first. */
import { sum } from '../../base/statistics'
import type { SavedJob } from '../service/day/dayState'
import type { JobMember } from './members'

type JobWords = Pick<SavedJob, 'title' | 'notes'>

const OUTWARD_STEMS =
  'send|sent|e-?mail|text|messag|post|publish|deploy|push|merg|buy|bought|purchas|pay|paid|book|transfer|delet|order|' +
  'sign(?:ed|ing)? up|submit|share|dm'
const OUTWARD_WORDS =
  '(?:tweet|respond|rsvp|call)(?:s|ed|ing)?|repl(?:y|ying|ied|ies)|(?:schedul|invit)(?:e|es|ed|ing)|cancel(?:s|l?ed|l?ing)?'
/** Rather asks too often: "texture" is flagged too. */
const OUTWARD_JOB_RE = new RegExp(`\\b(?:${OUTWARD_STEMS}|(?:${OUTWARD_WORDS})\\b)`, 'i')

const GENERIC_WORDS = new Set(
  'and the for with from this that mode heard ambient please make create build draft'.split(' '),
)

export const isOutward = (job: JobWords): boolean => OUTWARD_JOB_RE.test(textOfJob(job))

export function routeAmbientJob(members: readonly JobMember[], job: JobWords): JobMember | undefined {
  const telling = [...wordsOf(textOfJob(job))].filter(word => word.length > 2 && !GENERIC_WORDS.has(word))
  const scored = members.map(member => {
    const [named, described] = [wordsOf(`${member.slug} ${member.role}`), wordsOf(member.description)]
    return {
      member,
      score: sum(telling.map(word => (named.has(word) ? 5 : 0) + (described.has(word) ? 2 : 0))),
    }
  })
  const [best] = scored.sort(
    (one, other) => other.score - one.score || one.member.slug.localeCompare(other.member.slug),
  )
  const called = (slug: string) => members.find(member => member.slug === slug)
  return best?.score ? best.member : (called('generalist') ?? called('executor'))
}

/** An entry counts by its first word: `send-email` by "send". */
export const memberApprovalNeeded = (member: JobMember | undefined, job: JobWords): boolean =>
  (member?.approvalRequired ?? []).some(entry => {
    const key = /^[a-z]+/.exec(entry.toLowerCase())?.[0]
    return key && new RegExp(`\\b${key}\\b`).test(textOfJob(job))
  })

const textOfJob = ({ title, notes = '' }: JobWords) => `${title} ${notes}`.toLowerCase()

const wordsOf = (text: string) => new Set(text.toLowerCase().match(/[a-z][a-z\d]+/g))
