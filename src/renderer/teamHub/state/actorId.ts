/** The key of whoever works in a project: `member:<project>:<slug>`, `feature:<project>:<slug>` or `project:<project>`. */

export const memberActorId = (projectId: string, slug: string): string => `member:${projectId}:${slug}`

export function parseActorId(actorId: string): { kind: string; projectId: string; slug: string } {
  const [kind = '', projectId = '', ...slug] = actorId.split(':')
  return { kind, projectId, slug: slug.join(':') }
}
