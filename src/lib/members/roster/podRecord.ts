/** What a pod's file must say, and what pods must agree on among themselves. */
import type { ProjectPod, ProjectPodWarning } from '../../../types'
import { listOf, trimmedTextOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { cutText } from '../../base/text/plainText'

export type PodTrouble = Omit<ProjectPodWarning, 'pod'>

const MAX_NAME = 120
const MAX_ENTRY = 300
const MAX_ENTRIES = 50

export const isPodSlug = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 64 && /^[a-z\d]+(-[a-z\d]+)*$/.test(value)

/** `stem` is the file's name without its ending. */
export function parsePod(text: string, stem: string): ProjectPod | PodTrouble {
  const pod = jsonOf(text)
  if (pod === undefined)
    return { code: 'bad_json', message: 'The Pod file has a typo and could not be read.' }
  if (!isRecord(pod)) return { code: 'not_object', message: 'The Pod file is not a list of settings.' }
  const { version, slug, parent, lead, verifier } = pod
  const name = cut(pod.name, MAX_NAME)
  if (version !== 1) return { code: 'bad_version', message: 'The Pod file needs "version": 1.' }
  if (!isPodSlug(slug))
    return { code: 'bad_slug', message: 'The Pod slug must be lowercase letters, numbers and dashes.' }
  if (slug !== stem)
    return { code: 'slug_mismatch', message: `The file name does not match the slug "${slug}".` }
  if (!name) return { code: 'missing_name', message: 'The Pod has no name.' }
  if (!isPodSlug(lead)) return { code: 'missing_lead', message: 'The Pod has no valid lead.' }

  const members = [...new Set(listOf(pod.members).filter(isPodSlug))]
  return {
    version,
    slug,
    name,
    parent: isPodSlug(parent) && parent !== slug ? parent : null,
    lead,
    members: members.includes(lead) ? members : [lead, ...members],
    verifier: isPodSlug(verifier) ? verifier : null,
    human: cut(pod.human, MAX_NAME) || null,
    owns: texts(pod.owns),
    can_do_alone: texts(pod.can_do_alone),
    hands_off_to: texts(pod.hands_off_to),
  }
}

/** Cuts one link of every loop of parents, in the pods themselves. */
export function breakParentCycles(pods: ProjectPod[]): ProjectPodWarning[] {
  const bySlug = new Map<string | null, ProjectPod>(pods.map(pod => [pod.slug, pod]))
  const warnings: ProjectPodWarning[] = []
  const seen = new Set<ProjectPod>()
  for (const first of pods) {
    const walk = new Set<string | null>()
    for (let pod = bySlug.get(first.slug); pod && !seen.has(pod); pod = bySlug.get(pod.parent)) {
      seen.add(pod)
      walk.add(pod.slug)
      if (!walk.has(pod.parent)) continue
      pod.parent = null
      const message = `"${pod.name}" and its parents loop back on each other, so its parent was dropped.`
      warnings.push({ code: 'parent_cycle', pod: pod.slug, message })
    }
  }
  return warnings
}

export const verifierConflicts = (pods: ProjectPod[]): ProjectPodWarning[] =>
  pods
    .filter(({ verifier, members }) => verifier && members.includes(verifier))
    .map(({ slug, name }) => ({
      code: 'verifier_conflict',
      pod: slug,
      message: `"${name}" is checked by one of its own members.`,
    }))

const cut = (value: unknown, length: number) => cutText(trimmedTextOf(value), length)

function texts(list: unknown): string[] {
  const entries = listOf(list).map(entry => cut(entry, MAX_ENTRY))
  return [...new Set(entries.filter(Boolean))].slice(0, MAX_ENTRIES)
}
