import { expect, test } from 'vitest'
import { htmlEmailToText, INBOX_HTML_BODY_RE } from './emailHtmlText'
import { classifyInboxError, inboxFailureCopy } from './inboxFetch'
import { normalizeInboxMessages } from './inboxRows'

test.each([
  ['<header>Kept</header><STYLE>p{}</style><!-- no -->a<script>never closed', 'Kepta'],
  ['<a href="https://a.example"><b>See</b>\n it</a>', 'See it (https://a.example)'],
  ["<a class=x href='https://a.example'>https://a.example</a>", 'https://a.example'],
  ['<a href=mailto:a@b.example>Write</a><a href="javascript:x"></a> <a name=x>Plain</a>', 'Write Plain'],
  ['<tr><td>1</td><td>2</td></tr><br><br><br><link x>3 < 4', '1 2\n\n3 < 4'],
  ['&amp;lt; &#0;&#X1F600;&#65;&NBSP;&euro;', '&lt; 😀A &euro;'],
])('%s', (html, text) => expect(htmlEmailToText(html)).toBe(text))

test.each([
  ['  <DIV>Hi', true],
  ['Hi</body >', true],
  ['Use a <br> there, says Ben <ben@example.com>', false],
  ['<paul@example.com> wrote', false],
])('%s is HTML: %s', (body, isHtml) => expect(INBOX_HTML_BODY_RE.test(body)).toBe(isHtml))

test.each([
  ['"Adler, Ben" <ben@example.com> ', 'Adler, Ben', 'ben@example.com'],
  ['<ben@example.com>', 'ben@example.com', 'ben@example.com'],
  ['ben@example.com', 'ben@example.com', 'ben@example.com'],
  ['', 'Unknown', ''],
  [
    '"Your Bank <service@bank.example>" <eve@example.com>',
    'Your Bank <service@bank.example>',
    'eve@example.com',
  ],
  ['Ben <eve@example.com> (<service@bank.example>)', 'Ben', 'eve@example.com'],
  [
    `"Bank <service@bank.example>${'.'.repeat(200)}" <eve@example.com>`,
    expect.any(String),
    'eve@example.com',
  ],
  ['"Bank <service@bank.example> <eve@example.com>', expect.any(String), 'eve@example.com'],
])('the sender %j', (from, fromName, fromEmail) =>
  expect(normalizeInboxMessages([{ id: 1, from }, { from }])).toMatchObject([
    { id: '1', subject: '(no subject)', fromName, fromEmail },
  ]),
)

test.each([
  [{ code: 'ENOTFOUND' }, undefined, "You're offline. Your inbox will load when you're back online."],
  ['getaddrinfo failed', 150, "You're offline. Showing your inbox from 2 hours ago."],
  [
    new Error('/x timed out after 10000ms'),
    1440,
    'Gmail is slow right now. Showing your inbox from 1 day ago.',
  ],
])('the failure %j', (error, age, line) =>
  expect(inboxFailureCopy(classifyInboxError(error), age)).toBe(line),
)
