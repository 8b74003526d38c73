import engine from './crm.py?raw'

const CONTACTS = [
  ['Maya Lindqvist', 'Fern & Fig', 'Head chef', 'paying', '$1.2K/mo', 2, 'restaurant, weekly'],
  ['Tomas Reyes', 'Corner Pantry', 'Owner', 'active_customer', '$800/mo', 9, 'grocer, weekly'],
  ['Priya Nair', 'Seed Library', 'Coordinator', 'partner', '', 20, 'community'],
  ['Jonas Weber', 'Hotel Alder', 'Buyer', 'proposal', '$3-8k', 4, 'hotel, weekly'],
  ['Amara Diallo', 'Juniper Café', 'Owner', 'replied', '$400/mo', 1, 'restaurant'],
  ['Elliot Marsh', 'Marsh Catering', 'Founder', 'contacted', '$600/mo', 16, 'catering'],
  ['Sofia Conti', 'Osteria Conti', 'Chef', 'sent', '', 3, 'restaurant'],
  ['Ben Okoro', 'Hill School', 'Kitchen lead', 'prospect', '', null, 'school'],
] as const

/** The files of a project that has a local CRM, by their paths in it. */
export function crmFolder(now = Date.now()): Record<string, string> {
  const contacts = CONTACTS.map(([name, company, title, status, deal_size, daysAgo, tags]) => ({
    ...{ name, company, title, status, deal_size, tags },
    email: `${name.split(' ')[0]!.toLowerCase()}@example.com`,
    last_contacted: daysAgo && new Date(now - daysAgo * 86_400_000).toISOString().slice(0, 10),
  }))
  return {
    'apps/crm/crm.py': engine,
    'apps/crm/crm.db': '',
    'apps/crm/contacts.json': JSON.stringify(contacts),
  }
}
