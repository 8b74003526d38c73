/** Counts what the hub shows. None of it decides the result. */
import { allPainted, isPainted, labelOf, shownText } from '../frame/screen.page.js'
import { all, one } from '../frame/steps.page.js'
import { hasAll, isFolded, marked, markOf, ofMember } from '../frame/teamHub.page.js'

/** @typedef {Record<'member' | 'receipt' | 'text', string>} Expected What the team's channel should hold. Each may be empty. */

export function surveyRoster() {
  /** @param {string} name @param {string} value */
  const rowsWith = (name, value) => allPainted(marked('sim-row') + marked(name, value)).length
  /** @param {string} selector */
  const overviewsWith = selector =>
    allPainted(marked('team-overview-row')).filter(row => isPainted(one(selector, row))).length
  const switches = allPainted(marked('member-always-on')).length
  return {
    rosterCount: allPainted(marked('sim-row')).length,
    localMemberCount: rowsWith('member-source', 'local'),
    operateCount: switches,
    alwaysOnCount: switches,
    overviewAlwaysOnCount: overviewsWith(marked('member-always-on')),
    overviewRealityCount: overviewsWith(marked('member-reality', 'true')),
    overviewHeartbeatCount: overviewsWith(marked('member-heartbeat')),
    primaryActionCount: allPainted(marked('member-primary-action')).length,
    aliveStateCount: rowsWith('member-primary-state', 'Alive'),
    asleepStateCount: rowsWith('member-primary-state', 'Asleep'),
    needsYouStateCount: rowsWith('member-primary-state', 'Needs you'),
  }
}

/** @param {HTMLElement} layout */
export function surveyControls(layout) {
  const text = shownText(layout)
  const labels = allPainted('button', layout).map(labelOf)
  /** @param {RegExp} form */
  const buttons = form => labels.filter(label => form.test(label) && text.includes(label)).length
  /** @param {string} name */
  const isCollapsed = name => isFolded(one(marked(name, 'true')))
  return {
    visibleChatButtonCount: buttons(/^(?:Open chat|Chat)$/i),
    visibleNewButtonCount: buttons(/^New(?: Session| thread)?$/i),
    searchVisible: allPainted(marked('member-search', 'true')).length > 0,
    viewModeVisible: /\bTeam view\b/.test(text),
    wakeVisible: /\bWake team\b/.test(text),
    sleepVisible: /\bSleep team\b/.test(text),
    operateVisible: /\bRun team tick\b/.test(text),
    moreCollapsed: isCollapsed('more'),
    teamControlsCollapsed: isCollapsed('team-controls'),
    commanderCollapsed: isCollapsed('commander-disclosure'),
    backstageCollapsed: isCollapsed('backstage'),
    validatedCollapsed: isCollapsed('validated-work'),
    taskChatsMounted: hasAll(marked('task-chats', 'true')),
  }
}

/** @param {HTMLElement} layout @param {Expected} expected */
export function surveyChannel(layout, { member, receipt, text }) {
  const [item] = member ? ofMember('channel-feed-item', member) : []
  const itemReceipt = markOf(item, 'channel-feed-receipt')
  return {
    channelFeedVisible: allPainted(marked('channel-feed', 'tuskel')).length > 0,
    channelFeedCount: all(marked('channel-feed-item')).length,
    expectedChannelMemberSlug: member || null,
    expectedChannelReceipt: receipt || null,
    expectedChannelText: text || null,
    expectedChannelMemberVisible: member ? isPainted(item) : null,
    expectedChannelReceiptVisible: receipt ? itemReceipt.includes(receipt) : null,
    expectedChannelTextVisible: text ? [item, layout].some(place => shownText(place).includes(text)) : null,
    expectedChannelItemText: shownText(item),
    expectedChannelItemReceipt: itemReceipt,
    expectedChannelItemTuskelEvent: markOf(item, 'channel-feed-tuskel-event'),
    expectedChannelItemTuskelFeed: markOf(item, 'channel-feed-tuskel-feed'),
  }
}
