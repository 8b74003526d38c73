/** Tells or copies what the page shows: the place, the text in view, the selection, its messages and landmarks. */
import { numberOf, recordOf, recordsOf, textOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import type { Desktop } from '../../actions/desktop'
import { type Done, fail } from '../../actions/outcome'
import { compactVoiceText } from '../../actions/words'
import { askPage, bounded, headingLevel, type PageActions, reasonOf } from '../bridge'
import { copyText, numbered, pageText } from '../copies'
import outline from '../page/outline.page.js?raw'
import { pageCode } from '../pageScript'
import reading from './reading.page.js?raw'

const LONGEST_EXCERPT = 2500

const call = pageCode(outline, reading)

export const readingActions = {
  browser_viewport_context: getVoiceBrowserViewportContext,
  browser_viewport_text_summary: getVoiceBrowserViewportTextSummary,
  copy_browser_viewport_text_summary: copyVoiceBrowserViewportTextSummary,
  copy_browser_text_excerpt: copyVoiceBrowserTextExcerpt,
  browser_page_selection_status: getVoiceBrowserPageSelectionStatus,
  copy_browser_page_selection: copyVoiceBrowserPageSelection,
  browser_page_messages_summary: getVoiceBrowserPageMessagesSummary,
  browser_landmarks_summary: getVoiceBrowserLandmarksSummary,
} satisfies PageActions

async function getVoiceBrowserViewportContext(desktop: Desktop): Promise<Done> {
  const { front, page } = await askPage(
    desktop,
    call('viewportContext'),
    'Could not parse browser viewport context.',
  )
  const { topHeading: heading, topLandmark: landmark, activeElement: active } = page
  const element = { tag: 30, role: 30, label: 120 }
  const observed = {
    ...front,
    scrollPercent: numberOf(page.scrollPercent) ?? 0,
    scrollY: numberOf(page.scrollY) ?? 0,
    viewportHeight: numberOf(page.viewportHeight) ?? 0,
    documentHeight: numberOf(page.documentHeight) ?? 0,
    topHeading: isRecord(heading)
      ? { level: headingLevel(heading), ...bounded(heading, { text: 140 }), index: numberOf(heading.index) }
      : null,
    topLandmark: isRecord(landmark)
      ? { ...bounded(landmark, element), index: numberOf(landmark.index) }
      : null,
    activeElement: isRecord(active) ? bounded(active, element) : null,
  }
  const { scrollPercent, topHeading, topLandmark } = observed
  const section = compactVoiceText(topHeading?.text || topLandmark?.label || topLandmark?.role, 120)
  return {
    message: `You are about ${scrollPercent}% down the page${section && `, near ${section}`}.`,
    observed,
  }
}

async function getVoiceBrowserViewportTextSummary(desktop: Desktop) {
  const { front, page } = await askPage(desktop, call('visibleText'), 'Could not parse browser visible text.')
  const blocks = recordsOf(page.blocks)
    .map(block => bounded(block, { tag: 30, role: 30, text: 220 }))
    .filter(({ text }) => text)
    .slice(0, 20)
  if (blocks.length === 0) fail('No visible browser text found.')
  const scrollPercent = numberOf(page.scrollPercent) ?? 0
  const spoken = blocks.slice(0, 5).map(({ text }) => text)
  return {
    message: `Visible browser text near ${scrollPercent}% down: ${spoken.join('; ')}`,
    observed: { ...front, scrollPercent, count: blocks.length, blocks },
  }
}

async function copyVoiceBrowserViewportTextSummary(desktop: Desktop): Promise<Done> {
  const { observed } = await getVoiceBrowserViewportTextSummary(desktop)
  const { scrollPercent, count, blocks } = observed
  const lines = [`Visible text near ${scrollPercent}% down:`, ...numbered(blocks.map(({ text }) => text))]
  return copyText(desktop, pageText(observed, lines, 3000), `Copied ${count} visible browser text blocks.`, {
    ...observed,
    copiedBlockCount: count,
  })
}

/** Nothing is redacted here: the person asked for the page's own words. */
async function copyVoiceBrowserTextExcerpt(desktop: Desktop): Promise<Done> {
  const { front, page } = await askPage(
    desktop,
    call('textExcerpt', LONGEST_EXCERPT),
    'Could not read browser page text.',
  )
  const excerpt = textOf(page.text).slice(0, LONGEST_EXCERPT) || fail('No readable page text found.')
  return copyText(
    desktop,
    pageText(front, ['Text excerpt:', excerpt], 3000),
    'Copied current page text excerpt.',
    {
      ...front,
      excerptCharacterCount: excerpt.length,
    },
  )
}

async function getVoiceBrowserPageSelectionStatus(desktop: Desktop): Promise<Done> {
  const { observed } = await readVoiceBrowserPageSelection(desktop)
  return { message: `Selected browser page text: ${observed.preview}`, observed }
}

async function copyVoiceBrowserPageSelection(desktop: Desktop): Promise<Done> {
  const { selectedText, observed } = await readVoiceBrowserPageSelection(desktop)
  await desktop.clipboard.writeText(selectedText || fail('No browser page selection to copy.'))
  return { message: 'Copied selected browser page text.', observed: { ...observed, copied: true } }
}

async function readVoiceBrowserPageSelection(desktop: Desktop) {
  const { front, page } = await askPage(
    desktop,
    call('pageSelection'),
    'Could not parse browser page selection.',
  )
  if (page.ok !== true)
    fail(`Could not read browser page selection: ${reasonOf(page, 'no selection')}.`, { observed: front })
  const selectedText = textOf(page.selectedText)
  const observed = {
    ...front,
    selectionLength: selectedText.length,
    preview: compactVoiceText(selectedText.slice(0, 240)),
    ...bounded(page, { anchorTag: 30, focusTag: 30 }),
  }
  return { selectedText, observed }
}

async function getVoiceBrowserPageMessagesSummary(desktop: Desktop): Promise<Done> {
  const { front, page } = await askPage(
    desktop,
    call('pageMessages'),
    'Could not parse browser page messages.',
  )
  const messages = recordsOf(page.messages)
    .map(message => bounded(message, { tag: 30, role: 30, live: 30, text: 220 }))
    .filter(({ text }) => text)
    .slice(0, 12)
  const [first] = messages
  return {
    message: first
      ? `Found ${messages.length} browser page messages. First message: ${compactVoiceText(first.text, 140)}.`
      : 'No browser page alerts or status messages found.',
    observed: {
      ...front,
      count: messages.length,
      messages,
      redactedCount: numberOf(page.redactedCount) ?? 0,
    },
  }
}

async function getVoiceBrowserLandmarksSummary(desktop: Desktop): Promise<Done> {
  const { front, page } = await askPage(
    desktop,
    call('pageLandmarks'),
    'Could not parse browser page landmarks.',
  )
  const landmarks = recordsOf(page.landmarks)
    .map(landmark => bounded(landmark, { tag: 30, role: 30, label: 140 }))
    .filter(({ tag, role, label }) => tag || role || label)
    .slice(0, 20)
  const [first] = landmarks.map(({ tag, role, label }) => compactVoiceText(label || role || tag, 120))
  return {
    message: first
      ? `Found ${landmarks.length} browser page landmarks. First landmark: ${first}.`
      : 'No browser page landmarks found.',
    observed: {
      ...front,
      count: landmarks.length,
      landmarks,
      counts: recordOf(page.counts),
      redactedCount: numberOf(page.redactedCount) ?? 0,
    },
  }
}
