/**
 * What the person says themselves in a message that may bring a mail, a page or code along. Only that can order or
 * approve anything: whoever wrote the rest could have put orders in it.
 */
export const typedWords = (message: string): string =>
  message
    .replaceAll('\r\n', '\n')
    .replace(CODE, '\n')
    .replace(QUOTED_LINES, '')
    .split(REST_IS_BROUGHT)[0]!
    .replace(AFTER_INTRODUCTION, '$1')
    .trim()

const CODE = /(?:^|\n)[^\S\n]*(```|~~~)[\s\S]*?(?:\n[^\S\n]*\1|$)/g
const QUOTED_LINES = /^[^\S\n]*>.*$/gm

/** A line under which something else begins, or the head of a mail. */
const REST_IS_BROUGHT =
  /^[^\S\n]*(?:[-_=*]{3,}|-+ ?(?:original|forwarded) message.*|(?:from|sent|to|subject|date|von|an|betreff|datum|de|objet): .*)[^\S\n]*$/im

/** "Summarize this mail: …" */
const AFTER_INTRODUCTION =
  /^([^\n:]*\b(?:e-?mails?|letter|message|text|page|article|document|transcript|log|notes?|post|thread|comment|summar\w*|translat\w*|proofread|rewrite|explain|quote)\b[^\n:]*:)\s[\s\S]*$/im
