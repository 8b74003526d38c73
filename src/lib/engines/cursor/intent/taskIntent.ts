/** Whether a message is about the person's tasks. */
import { allOf, anyOf, holds, isWholly, maybe, phrase } from './patterns'

const TASK = 'tasks?|to[- ]?dos?'
const SHOW = 'show|list|open|check|pull up'
const WHAT_IS = "what|what's|what is|whats"
const TASK_ANCHOR = `${TASK}|backlog|review queue|review items?|pending review|in review`
const ANY = maybe('any|new|the|a')

/** Phrases that hold the word and ask for no tasks: prohibitions, and the name of a skill. */
const NOT_ABOUT_TASKS = [
  phrase(
    "do not|don'?t|never",
    'create|make|open|start|add|edit|change|touch|write|claim|finish|complete|close',
    ANY,
    TASK,
  ),
  phrase(
    'without',
    'creating|making|opening|starting|adding|editing|changing|touching|writing|claiming|finishing|completing|closing',
    ANY,
    TASK,
  ),
  phrase('no', TASK, 'creation|changes?|edits?|writes?|updates?'),
  phrase('nuvro[-\\s]+task[-\\s]+context'),
].map(source => new RegExp(source, 'gi'))

const namesATask = holds('TRQ-\\d+')

const asksForTasks = anyOf(
  holds(
    'what do i need to do|what should i work on',
    phrase(WHAT_IS, 'next|left|pending', 'in|for', 'nuvro'),
    phrase('whats', 'in review'),
  ),
  allOf(
    holds(TASK_ANCHOR, 'work queue'),
    holds(SHOW, 'what|which|next|current|my|nuvro|have|need|work|pending|review'),
  ),
  isWholly(`(?:${TASK_ANCHOR})\\??`),
)

export const hasTaskIntent = (message: string): boolean =>
  namesATask(message) ||
  asksForTasks(NOT_ABOUT_TASKS.reduce((text, pattern) => text.replace(pattern, ' '), message).trim())
