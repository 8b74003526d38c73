/** Moves the focus inside the page, so that the person can go on with what has it. Nothing is pressed or typed. */
import { type Fields, numberOf } from '../../../base/json/fields'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { asText, cleanText, compactVoiceText } from '../../actions/words'
import { askPage, bounded, headingLevel, type PageActions } from '../bridge'
import { observedControl } from '../controls/observedControl'
import controls from '../page/controls.page.js?raw'
import formFields from '../page/formFields.page.js?raw'
import outline from '../page/outline.page.js?raw'
import { pageCode } from '../pageScript'
import focus from './focus.page.js?raw'

/** With one of these words, the person wants more than the focus. */
const ACTION_WORD =
  /\b(?:delete|remove|erase|trash|discard|archive|close|quit|upload|submit|approve|send|share|click|press|type|fill|pay|buy|purchase|checkout|order|confirm|file)\b/i

const FIELD = { label: 120, tag: 30, role: 30, type: 30 }

/** The ways to move through one kind of element, by page function. */
const WALKS = {
  focusFormField: {
    noun: 'form field',
    targets: /^(first|next)_(empty|required|invalid)$/,
    unsupported: 'Unsupported browser form field target.',
  },
  focusPageControl: {
    noun: 'control',
    targets: /^(first|next)_(control|button|link)$/,
    unsupported: 'Unsupported browser control focus target.',
  },
  focusHeading: {
    noun: 'heading',
    targets: /^((first|next)_heading|(next_)?h[1-6])$/,
    unsupported: 'Unsupported browser heading focus target.',
  },
  focusLandmark: {
    noun: 'landmark',
    targets: /^((first|next)_landmark|main|navigation|search|banner|contentinfo|complementary|region|form)$/,
    unsupported: 'Unsupported browser landmark focus target.',
  },
}

const call = pageCode(controls, formFields, outline, focus)

export const focusActions = {
  focus_browser_control: focusVoiceBrowserControl,
  focus_browser_form_field: focusVoiceBrowserFormField,
  focus_browser_page_control: focusVoiceBrowserPageControl,
  focus_browser_heading: focusVoiceBrowserHeading,
  focus_browser_named_heading: focusVoiceBrowserNamedHeading,
  focus_browser_landmark: focusVoiceBrowserLandmark,
} satisfies PageActions

async function focusVoiceBrowserControl(desktop: Desktop, payload: Fields): Promise<Done> {
  const query = cleanText(payload.query, 80) || fail('Missing browser field query.')
  if (ACTION_WORD.test(query)) fail('That browser field request needs Dozadur Irerod.')
  const unparsed = 'Could not parse browser field focus result.'
  const { page, found } = await moveFocus(desktop, call('focusFieldByWords', query), unparsed, 'field', {
    query,
  })
  return {
    message: `Focused browser field ${compactVoiceText(page.label, 80)}.`,
    observed: { ...found, ...bounded(page, FIELD), score: numberOf(page.score) },
  }
}

async function focusVoiceBrowserNamedHeading(desktop: Desktop, payload: Fields): Promise<Done> {
  const query = compactVoiceText(payload.query, 120) || fail('Missing browser heading name.')
  const unparsed = 'Could not parse named browser heading focus result.'
  const { page, found } = await moveFocus(desktop, call('focusNamedHeading', query), unparsed, 'heading', {
    query,
  })
  const observed = { ...found, ...observedHeading(page), score: numberOf(page.score) }
  return { message: `Focused browser heading ${observed.text}.`, observed }
}

async function focusVoiceBrowserFormField(desktop: Desktop, { target }: Fields): Promise<Done> {
  const { page, found, say } = await walk(desktop, 'focusFormField', target)
  const states = {
    empty: page.empty === true,
    required: page.required === true,
    invalid: page.invalid === true,
  }
  const observed = { ...found, ...bounded(page, FIELD), ...states }
  return { message: say('field', observed.label), observed }
}

async function focusVoiceBrowserPageControl(desktop: Desktop, { target }: Fields): Promise<Done> {
  const { page, found, say } = await walk(desktop, 'focusPageControl', target)
  const observed = { ...found, ...observedControl(page) }
  return { message: say('control', observed.label), observed }
}

async function focusVoiceBrowserHeading(desktop: Desktop, { target }: Fields): Promise<Done> {
  const { page, found, say } = await walk(desktop, 'focusHeading', target)
  const observed = { ...found, ...observedHeading(page) }
  return { message: say('heading', observed.text), observed }
}

async function focusVoiceBrowserLandmark(desktop: Desktop, { target }: Fields): Promise<Done> {
  const { page, found, say } = await walk(desktop, 'focusLandmark', target)
  const observed = { ...found, ...bounded(page, { label: 120, tag: 30, role: 30 }) }
  return { message: say('landmark', observed.label || observed.role), observed }
}

const observedHeading = (page: Fields) => ({
  ...bounded(page, { text: 140, tag: 30 }),
  level: headingLevel(page),
})

async function walk(desktop: Desktop, way: keyof typeof WALKS, spokenTarget: unknown) {
  const { noun, targets, unsupported } = WALKS[way]
  const target = asText(spokenTarget).trim()
  if (!targets.test(target)) fail(unsupported)
  const words = target.split('_')
  const script = call(way, words[0] === 'next', words.at(-1))
  return {
    ...(await moveFocus(desktop, script, `Could not parse browser ${noun} focus result.`, noun, { target })),
    say: (kind: string, name: string) => `Focused ${words.join(' ')} browser ${kind}${name && ` ${name}`}.`,
  }
}

async function moveFocus(
  desktop: Desktop,
  script: string,
  unparsed: string,
  noun: string,
  wanted: { query?: string; target?: string },
) {
  const { front, page } = await askPage(desktop, script, unparsed)
  if (page.ok !== true)
    fail(`No matching browser ${noun} found for ${wanted.query ?? wanted.target}.`, {
      observed: { frontApp: front.frontApp, ...wanted },
    })
  return { page, found: { ...front, ...wanted, index: numberOf(page.index) } }
}
