/** Our lines in a member's `feedback.md`. Each is named by a tag in brackets, and a tag is never written twice. */
import { ifMissing } from '../../base/errors'
import { writeDeskFile } from '../../members/desk/deskFiles'
import { memberFeedbackInboxPath } from '../../members/desk/feedbackInbox'
import { readFile } from '../../projects/ownFiles'

const HEADING = /^##\s+Inbox\b/
const UNCHECKED = /^(\s*-\s*)\[ \]/
const CHECKED = /^\s*-\s*\[x\]/i

export interface InboxLine {
  tag: string
  line: string
}

export function inboxOf(root: string, slug: string) {
  const file = memberFeedbackInboxPath(root, slug)
  // One that is there but can't be read fails the call: a new one in its place would lose what the person wrote.
  const read = async () => (await readFile(file, 'utf8').catch(ifMissing))?.split('\n')

  return {
    /** As the first item of the section, which the member takes as its next goal. True when it was written. */
    async insert({ tag, line }: InboxLine): Promise<boolean> {
      const title = `# ${slug} — feedback inbox (read FIRST, before self-picked work)`
      const lines = (await read()) ?? [title, '', '## Inbox', '', '']
      if (lines.some(known => known.includes(tag))) return false
      if (!lines.some(known => HEADING.test(known))) lines.push('', '## Inbox', '')
      let place = lines.findIndex(known => HEADING.test(known)) + 1
      while (place < lines.length && /^\s*(<!--|$)/.test(lines[place]!)) place++
      // The file ends with a line feed, or what others append would join our line.
      lines.splice(place, 0, ...(place === lines.length ? [line, ''] : [line]))
      await writeDeskFile(file, lines.join('\n'))
      return true
    },

    async isDone(tag: string): Promise<boolean> {
      return CHECKED.test((await read())?.find(line => line.includes(tag)) ?? '')
    },

    /** Every open line that holds one of these texts. */
    async checkOff(tags: string[], note: string): Promise<void> {
      const lines = (await read()) ?? []
      const isMeant = (line: string) => UNCHECKED.test(line) && tags.some(tag => line.includes(tag))
      const checked = (line: string) => `${line.replace(UNCHECKED, '$1[x]').trimEnd()} (${note})`
      if (lines.some(isMeant))
        await writeDeskFile(file, lines.map(line => (isMeant(line) ? checked(line) : line)).join('\n'))
    },
  }
}
