/** What the stand-in's model makes of the prompts of a document's blocks, of a new app, and of a teammate's dream. */
import { orbThought } from '../orbThought.js'

export const WATERING_WIDGET = `<div style="text-align:center">
<label>Beds to water <input type="range" min="1" max="12" value="4" style="accent-color:#f0b23d;vertical-align:middle"></label>
<div><output style="font-size:28px;color:#f0b23d"></output></div>
<script>
const beds = document.querySelector('input')
beds.oninput = () => (document.querySelector('output').value = beds.value * 18 + ' litres')
beds.oninput()
</script>
</div>`

export function blockAnswer(prompt: string): string {
  const title = /"(.*)"/.exec(prompt)?.[1] ?? prompt
  const data = ['North', 'South', 'West'].map((label, at) => ({ label, value: 3 + at * 2 }))
  if (prompt.includes('INTERACTIVE HTML widget for')) return WATERING_WIDGET.replace('\n', '\n\n')
  if (prompt.startsWith('Build a polished SECTION'))
    return `## ${title}\n\n- Sow **garlic**\n- Drain the valves`
  if (prompt.startsWith('Make the data of a chart'))
    return `Here it is:\n\`\`\`json\n${JSON.stringify({ title, data })}\n\`\`\``
  if (prompt.startsWith('You design a small personal tracking app')) return JSON.stringify(appDesign(title))
  if (prompt.startsWith('Orb read-only')) return orbThought(JSON.parse(prompt.split('\n')[1]!).request)
  if (prompt.startsWith('Review the selected teammate memories'))
    return '**Keep:** say which bed a finding is about (MEMBER.md).\n\n**Next:** check the oldest goal.'
  return `You asked: **${title}**`
}

function appDesign(request: string) {
  if (/timer|alarm|remind/i.test(request))
    return { unsupported: 'A list cannot ring. I could make a list of what is due.' }
  const topic = /^(?:a list of )?(\S+)/i.exec(request)![1]!
  const name = topic[0]!.toUpperCase() + topic.slice(1)
  return {
    name,
    description: `Keeps track of ${request}.`,
    title: `My ${topic}`,
    fields: [
      { name: 'title', label: 'Title', kind: 'text', required: true },
      { name: 'status', label: 'Status', kind: 'select', options: ['Someday', 'Next', 'Done'] },
      { name: 'notes', label: 'Notes', kind: 'textarea' },
    ],
  }
}
