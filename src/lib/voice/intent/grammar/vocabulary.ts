const amountOrDay =
  '(?:\\d[\\d:.]*|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|\\w+teen|\\w+ty)(?: ?(?:%|percent|[ap]m))?|today|tonight|tomorrow|\\w+day|up|down|left|right'

/** What the upper-case names in a phrase stand for. */
export const vocabulary: Record<string, string | RegExp> = {
  // How an instruction may end.
  DONE: '[right now|now|quickly|real quick] [COURTESY] $.',
  COURTESY: /(?:, )?(?:please|for me)/,
  WORD: /\w+/,
  // "Set it to 30, no, 40". Words that may belong to a dictated text are only a `SECOND-THOUGHT`.
  CORRECTION:
    /(?<=[,.;!?] )(?:(?:oh|uh|um|wait),? )?(?:no(?=[,.]| (?:wait|not|make|the|i)\b)|i meant?|scratch that|never mind|make that|forget (?:it|that))/,
  // A correction without commas, from one amount or day to another: "at 5 no 6".
  REPLACED: new RegExp(
    `(?<=\\b(?:${amountOrDay}) )(?:(?:no|wait|sorry|i mean|make (?:that|it)|or rather|actually) )+(?:at |on |to )?(?:${amountOrDay})`,
  ),
  'SECOND-THOUGHT': /(?<=[,.;!?] )(?:actually|sorry|rather|wait|better|not)/,
  QUESTION: 'WHATS|what|which|who|when|where|how|is|are|there|tell me',
  // What may follow a complete noun. Any other word makes it part of a longer one: "this link style".
  FOLLOWER:
    'and|or|for|to|by|on|off|in|at|of|up|down|now|again|once|twice|please|thanks?|here|there|too|instead|all the way|quickly|real quick|currently|exactly|aloud|out loud|an?|the|this|my|until|with|is|are|right|back|a bit|louder|quieter|higher|lower|level|N|AMOUNT-WORD',
  N: /\d{1,2}/,
  DIGITS: /\d+/,
  COUNT: 'N|one|two|three|four|five',
  // "The name field and the email", "the name field, not the email".
  'SEVERAL-THINGS':
    /(?:field|input|box|control|button|link|element|checkbox|switch|toggle|radio|dropdown),? (?:and|or|but|not|then)|(?:and|or|but|not) the|and (?:write|type|fill|set|click|press|save|tell)/,
  'AMOUNT-DIGITS': /10|[1-9]/,
  'AMOUNT-WORD': 'one|two|three|four|five|six|seven|eight|nine|ten',
  AMOUNT: 'AMOUNT-DIGITS|AMOUNT-WORD',

  WHATS: "what's|what is",
  SUMMARISE: 'summarise|summarize',
  READ: 'read [me]|show [me]|tell me|what are|SUMMARISE|describe|WHATS',
  FOCUS: 'focus [on]|select|jump to|go to',
  'FOCUS-OR-MOVE': 'FOCUS|move to',
  NAMING: 'called|named|labeled',
  CLICK: 'click|tap|press',

  CLIP: '(on|in) [my|the] clipboard',
  'ONTO-CLIP': '(to|onto|on|in) [my|the] clipboard|(to|onto|on|in)~clipboard',
  'LOOSE-CLIP': 'ONTO-CLIP|[my|the] clipboard',
  CLIPTEXT: 'clipboard|copied text|clipboard text',

  // The page in the person's browser.
  QUAL: 'current|active|this',
  PAGE: 'page|site|website|tab',
  'THE-PAGE': '[the] [QUAL] [browser] PAGE',
  'ANY-PAGE': '[the|this] (browser|PAGE)',
  'ON-PAGE': '(on|in) THE-PAGE',
  'ON-SCREEN': 'on-screen|on~screen',
  CONTROL: 'button|link|control|element',
  FIELD: 'field|input|box|control',
  TEXTFIELD: 'FIELD|textarea',
  CHOICE: 'dropdown|select|combobox',
  CHECKABLE: 'checkbox|switch|toggle|radio',
  ANYFIELD: 'FIELD|CHOICE|checkbox|switch|radio',
  STEPPABLE: 'FIELD|number|range|slider|spinbutton|stepper',
  FOCUSED: 'focused|active|selected',
  'FOCUSED-FIELD': 'FOCUSED [browser|page|form] FIELD',
  SELECTION: 'selected text|selection|highlighted text',
  VALUEWORD: 'value|text|contents?',
  OPTION: 'option|choice|item',
  CURSOR: 'cursor|caret|insertion point',
  CHAR: 'character|char|letter',

  // The desktop.
  WIN: 'this|the|current|front|frontmost|active',
  WINPICK: 'this|current|active|front|frontmost',
  POINTER: 'mouse cursor|mouse|pointer',
  WEBVERB: 'search|google|look up|find online|web search',
  TIMED: /for \d{1,2} ?(?:minutes?|mins?|hours?|hrs?)/,
  CLOCK: /\d{1,2}(?::\d\d)?(?: ?[ap]m)?/,
  WEEKDAY: 'sunday|monday|tuesday|wednesday|thursday|friday|saturday',
}
