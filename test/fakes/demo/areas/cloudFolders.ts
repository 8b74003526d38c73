import type { DemoArea } from '../area'

/** The person's cloud computer already has a garden, so the first sync has a file to bring back and a conflict. */
export const demo: DemoArea = {
  lay({ write }) {
    const twin = '.cloud-computers/person-ann/projects/garden'
    write(
      `${twin}/notes/frost.md`,
      '# Frost\n\nWritten on the cloud computer: cover the beans before Friday.\n',
    )
    write(`${twin}/notes/seeds.md`, '# Seeds\n\nOrder more kale.\n')
  },
}
