/** The mail that a person finds in the stand-in, the newest first. */
import type { Person } from './tokens'

export interface Mail {
  id: string
  thread_id: string
  from: string
  to: string
  cc?: string
  subject: string
  date: string
  body: string
  /** What a search can name: `in:inbox`, `is:unread`, `category:social`. */
  labels: Set<string>
  attachments?: { filename: string; size: number }[]
}

type Row = [
  id: string,
  minutesAgo: number,
  marks: string,
  from: string,
  subject: string,
  body: string,
  more?: Partial<Mail>,
]

// biome-ignore format: one line for each mail
export const privateMail = ({ name, email }: Person) => mailsTo(email, [
  ['lunch', 12, 'primary unread important', 'Maya Okafor <maya@okafor.example>', 'Lunch Thursday?', `Hi ${name},\n\nAre you free on Thursday at half past twelve? The place by the river has opened its terrace again, and Ben would like to come along.\n\nI can book a table for three.\n\nMaya`, { cc: '"Adler, Ben" <ben@adler.example>' }],
  ['frost', 55, 'primary unread important starred', 'Tomas Reyes <tomas@hillside.example>', 'Frost warning for the lower rows', 'The forecast says minus three on Friday night. I would cover the young vines tomorrow afternoon.\n\nThe plan and the list of what we need are attached.\n\nTomas', { attachments: [{ filename: 'frost-plan.pdf', size: 184_000 }, { filename: 'supplies.csv', size: 2100 }] }],
  ['parcel', 140, 'updates unread', 'Parcel Post <tracking@parcel.example>', 'Your order of 200 labels is on its way', '<html><head><style>p { color: red }</style></head><body><p>Your parcel arrives <b>tomorrow</b> between 9 &amp; 12.</p><ul><li>200 labels</li><li>1 roll of tape</li></ul><p><a href="https://parcel.example/t/481">Follow it</a></p></body></html>'],
  ['invoice', 320, 'primary important', 'Priya Nair <priya@nair-books.example>', 'Invoices for November', 'All but two are paid. I have sent a reminder to the wine bar; the hotel asked for another week.\n\nPriya'],
  ['seeds', 610, 'promotions unread', 'Seed Library <news@seeds.example>', 'Heirloom tomatoes: 20% off until Sunday', 'Forty varieties, grown and saved by our members. Order now for sowing in March.'],
  ['tasting', 1700, 'primary starred', 'Jonas Weber <jonas@cellar.example>', 'Notes from the tasting', 'The 2023 white was the favourite by far. Three people asked whether they can order by the case.\n\nJonas'],
  ['club', 2900, 'social', 'Growers Club <hello@growers.example>', 'Lena and 4 others replied to your question', 'On pruning old pear trees: "Take no more than a quarter in one winter."'],
  ['domain', 5800, 'updates', 'Name Keeper <billing@names.example>', 'Your domain renews next month', 'Nothing to do: the card that ends in 42 will be charged on the 14th.'],
  ['photos', 13_000, 'primary', 'Sofia Marin <sofia@marin.example>', 'Photos from the harvest', 'Here they are at last. The one of you on the tractor should go on the website.\n\nSofia'],
])

// biome-ignore format: one line for each mail
export const workMail = ({ id }: Person) => mailsTo(`${id}@acme.example`, [
  ['roadmap', 35, 'primary unread important', 'Dana Whitfield <dana@acme.example>', 'Roadmap review moved to Monday', 'Half the team is travelling this week. Same room, ten o’clock.\n\nDana'],
  ['contract', 400, 'primary', 'Omar Haddad <omar@northwind.example>', 'Signed contract', 'Thank you for your patience. We look forward to starting in January.\n\nOmar'],
])

const mailsTo = (to: string, rows: Row[]): Mail[] =>
  rows.map(([id, minutesAgo, marks, from, subject, body, more]) => {
    const [category, ...states] = marks.split(' ')
    const labels = new Set(['in:inbox', `category:${category}`, ...states.map(state => `is:${state}`)])
    const date = new Date(Date.now() - minutesAgo * 60_000).toUTCString()
    return { id, thread_id: `thread-${id}`, from, to, subject, date, body, labels, ...more }
  })
