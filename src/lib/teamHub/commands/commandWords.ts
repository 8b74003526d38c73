/** The words by which a command is recognised. A plain space is exactly one; `\s+` is any run of blanks. */

export const anyOf = (...phrases: string[]) => new RegExp(`\\b(?:${phrases.join('|')})\\b`, 'i')
const gaps = (phrase: string) => phrase.replaceAll(' ', '\\s+')

/** "Please create a task", without what the task is. */
export const TASK_LEAD_IN = gaps(
  '^(?:please )?(?:(?:create|make|add|set up|start) (?:an? )?(?:new |another )?|new )(?:task|ticket)\\b',
)
export const TASK_ORDER = new RegExp(gaps(`${TASK_LEAD_IN} (?:to|for|about) `), 'i')

export const TASTE = anyOf("no|not|wrong|bad|reject|never|avoid|doesn'?t fit|embarrass|too generic")

export const PROOF = anyOf(
  gaps('hard takeoff|native codex goal|codex-goal|goal tool|proof|prove|validate|validation|smoke test'),
)
export const PROOF_ACTION = anyOf('create|run|prove|validate|test|mark|complete|reset|retry|report|show|ls')

export const INSPIRATION = anyOf(
  'inspiration|idea|dream|vision|fantasy|fantasize|wish|summer|beach|island|outside|life|free|alive|flow',
  'sidequest|serendipity',
)

export const BUG = anyOf("bug|broken|breaks|crash|glitch|regression|doesn'?t work|funky")

export const MESSAGE = anyOf('text|message|dm|email|gmail|slack')

export const BUSINESS = anyOf(
  'spotify|music|song|stripe|revenue|money today|google ads|campaign|calendar|event|meeting|accelerator',
  'speaker|speaking|reminders?|dinner',
)
export const BUSINESS_ACTION = anyOf(
  'open|play|start|launch|turn|lower|raise|volume|set|schedule|create|check|connected|integration|dashboard',
  'revenue|money|speaking|speaker|remind|background|agent|worker',
)

export const LOCAL_ACTION = anyOf(
  'screenshot|screen capture|clipboard|(?:current|what) (?:url|page|site)|browser status',
  ...[
    'open (?:my )?(?:downloads?|desktop|documents?|applications?|home) folder',
    'find .+ (?:on|in) (?:this|the) (?:page|document)',
    'search (?:this|the) (?:page|document)',
    '(?:scroll|page) (?:up|down)',
    '(?:top|bottom) of (?:the )?page',
    '(?:press|hit) (?:escape|esc|enter|return|tab|space|spacebar|arrow)',
    'focus (?:the )?(?:address|url|location) bar',
    'open (?:a )?new (?:tab|browser window)',
    'open (?:an? )?(?:private|incognito) (?:browser )?window',
    '(?:reload|refresh) \\w+',
    'go (?:back|forward)',
    'zoom (?:in|out)',
    'reset (?:page )?zoom',
  ].map(gaps),
)

const IMAGE = '(?:image|picture|photo|visual|illustration|mockup|poster|cover|graphic)'
export const IMAGE_REQUEST = anyOf(
  `(?:generate|draw|render|produce)\\b[^.!?\\n]{0,120}\\b${IMAGE}`,
  gaps(`(?:create|make) (?:an? )?${IMAGE}`),
  gaps(`${IMAGE} (?:of|for|about|from)`),
)

export const DECISION = /^(?:yes|approve|ship|send|go with|pick|choose|accept)\b/i

export const GOAL = anyOf('goal|objective|north star|this week|tonight|long[ -]term|(?:need|want) this done')

export const MEMBER_QUESTION = anyOf(
  'quick check|summarize what|tell me whether|what (?:just )?happened|(?:status of|is)\\s+TRQ-\\d+',
)
