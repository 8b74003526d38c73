/** Our lines in a member's `feedback.md`. A tag in brackets identifies each, and is never written twice. */
import { changeDeskFile } from '../../members/desk/deskFiles'
import { memberFeedbackInboxPath } from '../../members/desk/feedbackInbox'
import { readTextUnlessMissing } from '../../projects/ownFiles'

const HEADING = /^##\s+Inbox\b/
const UNCHECKED = /^(\s*-\s*)\[ \]/
const CHECKED = /^\s*-\s*\[x\]/i

export interface InboxLine {
  tag: string
  line: string
}

export function inboxOf(root: string, slug: string) {
  const file = memberFeedbackInboxPath(root, slug)

  return {
    /**
     * Adds the line as the section's first item, which the member takes as its next goal. Returns whether it was new.
     */
    async insert({ tag, line }: InboxLine): Promise<boolean> {
      const title = `# ${slug} — feedback inbox (read FIRST, before self-picked work)`
      let isNew = false
      await changeDeskFile(file, (text = `${title}\n\n## Inbox\n\n`) => {
        isNew = !text.includes(tag)
        return isNew ? withItem(text.split('\n'), line) : undefined
      })
      return isNew
    },

    async isDone(tag: string): Promise<boolean> {
      const text = await readTextUnlessMissing(file)
      return CHECKED.test(text.split('\n').find(line => line.includes(tag)) ?? '')
    },

    /** Ticks every open line that contains one of these texts. */
    async checkOff(tags: string[], note: string): Promise<void> {
      const isMeant = (line: string) => UNCHECKED.test(line) && tags.some(tag => line.includes(tag))
      const checked = (line: string) => `${line.replace(UNCHECKED, '$1[x]').trimEnd()} (${note})`
      await changeDeskFile(file, text =>
        text
          ?.split('\n')
          .map(line => (isMeant(line) ? checked(line) : line))
          .join('\n'),
      )
    },
  }
}

function withItem(lines: string[], line: string): string {
  if (!lines.some(known => HEADING.test(known))) lines.push('', '## Inbox', '')
  let index = lines.findIndex(known => HEADING.test(known)) + 1
  while (index < lines.length && /^\s*(<!--|$)/.test(lines[index]!)) index++
  // The file must end with a line feed, or text that others append would join our line.
  lines.splice(index, 0, ...(index === lines.length ? [line, ''] : [line]))
  return lines.join('\n')
}
