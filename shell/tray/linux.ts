/** A status notifier item: the panel gets its title and its menu from us over the session bus. */
import { app } from '../app'
import type { MenuRow } from '../page/menu/rows'
import { BUS_ITSELF, connectBus, type InterfaceDescription } from '../system/dbus'
import type { StatusItem } from '.'

const WATCHER = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const ITEM = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
const MENU = { path: '/Menu', interface: 'com.canonical.dbusmenu' }

const ITEM_INTERFACE: InterfaceDescription = {
  name: ITEM.interface,
  methods: {},
  signals: { NewTitle: [''], XAyatanaNewLabel: ['ss'] },
  properties: {
    Id: 's',
    Category: 's',
    Status: 's',
    IconName: 's',
    Title: 's',
    XAyatanaLabel: 's',
    ItemIsMenu: 'b',
    Menu: 'o',
  },
}

const MENU_INTERFACE: InterfaceDescription = {
  name: MENU.interface,
  methods: {
    GetLayout: ['iias', 'u(ia{sv}av)'],
    GetGroupProperties: ['aias', 'a(ia{sv})'],
    AboutToShow: ['i', 'b'],
    Event: ['isvu', ''],
  },
  signals: { LayoutUpdated: ['ui'] },
  properties: { Version: 'u' },
}

export async function createStatusItem(chosen: (id: number) => void): Promise<StatusItem> {
  const bus = connectBus('session')
  const item = {
    Id: app.getName(),
    Category: 'ApplicationStatus',
    Status: 'Active',
    // Panels don't show an item without an icon.
    IconName: 'application-x-executable',
    Title: '',
    XAyatanaLabel: '',
    ItemIsMenu: true,
    Menu: MENU.path,
  }
  const root: MenuRow = { id: 0, separator: false, label: '', enabled: true, rows: [] }
  let revision = 0

  bus.offer(ITEM.path, ITEM_INTERFACE, item)
  bus.offer(MENU.path, MENU_INTERFACE, {
    // From version 3 on, panels send several events in one call.
    Version: 2,
    GetLayout: (id: number) => [revision, layout(everyRow(root).find(row => row.id === id) ?? root)],
    GetGroupProperties: (ids: number[]) =>
      everyRow(root)
        .filter(({ id }) => ids.length === 0 || ids.includes(id))
        .map(row => [row.id, properties(row)]),
    AboutToShow: () => false,
    Event: (id: number, event: string) => void (event === 'clicked' && chosen(id)),
  })

  // If there is no panel yet, or it restarts, the item is registered when the panel appears.
  const register = () => bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', [ITEM.path]).catch(() => {})
  await bus.listen(BUS_ITSELF, 'NameOwnerChanged', (name: string, _before: string, owner: string) => {
    if (name === WATCHER.destination && owner) void register()
  })
  void register()

  return {
    update({ title, rows }) {
      if (title !== undefined) {
        Object.assign(item, { Title: title, XAyatanaLabel: title })
        bus.signal(ITEM, 'NewTitle')
        bus.signal(ITEM, 'XAyatanaNewLabel', 'ss', [title, ''])
      }
      if (rows) {
        root.rows = rows
        bus.signal(MENU, 'LayoutUpdated', 'ui', [++revision, root.id])
      }
    },
    remove: bus.close,
  }
}

const everyRow = (row: MenuRow): MenuRow[] => [row, ...(row.rows ?? []).flatMap(everyRow)]

const layout = (row: MenuRow): unknown[] => [
  row.id,
  properties(row),
  (row.rows ?? []).map(child => ['(ia{sv}av)', layout(child)]),
]

function properties({ separator, label, enabled, rows }: MenuRow): unknown[] {
  if (separator) return [['type', ['s', 'separator']]]
  return [
    // A single underscore would mark the next letter as a shortcut.
    ['label', ['s', label.replaceAll('_', '__')]],
    ['enabled', ['b', enabled]],
    ...(rows ? [['children-display', ['s', 'submenu']]] : []),
  ]
}
