import { useState } from 'react'
import { storyBridge } from '../../gallery/storyBridge'
import { MarkdownBlockEditor, type MarkdownBlockEditorProps } from './MarkdownBlockEditor'

const PLAN = `---
owner: Ann
status: draft
---

# The spring launch

We ship the new onboarding in **April**. This page is the one place for the plan: what we promise, who does what,
and what we have *decided not to do*. The numbers come from [last quarter's review](https://example.com/review).

## What has to be true

- [x] A new team reaches its first result in ten minutes
- [ ] Nobody has to read \`setup.md\` to begin
- [ ] Support answers within ~~a day~~ four hours

> People don't want a tour. They want the thing they came for, a little sooner than they expected.

### Order of work

1. Rewrite the welcome mail
   - one link, one sentence
   - sent by a person
2. Cut the form to three fields
3. Invite twenty teams

| Week | Owner | Teams |
| :-- | :-- | --: |
| 14 | Ann | 20 |
| 15 | Bo | 180 |
| 16 | Cy | 1,200 |

\`\`\`ts
const ready = teams.filter(team => team.firstResult < minutes(10))
console.log(\`\${ready.length} of \${teams.length}\`)
\`\`\`

---

<div class="md-cols">
<div>### Now
A short form and a sample project.</div>
<div>### Later
- Import from other tools
- Single sign-on</div>
</div>

\`\`\`csv
Channel,Visits,Sign-ups
Search,"12,400",310
Referral,3100,220
\`\`\`

\`\`\`ask
{"prompt":"What could go wrong in week 15?"}
\`\`\`

\`\`\`mission
{"prompt":"Check every link in the welcome mail","status":"error","error":"The mail server did not answer."}
\`\`\`

<details><summary>Why April?</summary>The conference is in May.</details>

<!-- Ask legal about the trial. -->
`

const bridge = storyBridge()

function Example({
  text,
  height,
  ...props
}: { text: string; height?: number } & Partial<MarkdownBlockEditorProps>) {
  const [value, setValue] = useState(text)
  return (
    <div style={{ height }}>
      <MarkdownBlockEditor value={value} onChange={setValue} bridge={bridge} {...props} />
    </div>
  )
}

export const Document = () => <Example text={PLAN} />
export const EmptyWithStatus = () => (
  <Example
    text=""
    height={240}
    statusHeader={{ loopStatus: 'Working', taskAtHand: 'Draft the welcome mail' }}
  />
)
