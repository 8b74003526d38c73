import { SunMoon } from 'lucide-react'
import { IconButton, Menu, MenuChoice, MenuChoices } from '../../ui'
import type { DocTheme } from '../preferences'

export const ThemeMenu = ({ theme, onChange }: { theme: DocTheme; onChange: (theme: DocTheme) => void }) => (
  <Menu align="end" trigger={<IconButton size="small" label="Document theme" icon={<SunMoon />} />}>
    <MenuChoices
      value={theme ?? 'window'}
      onChange={value => onChange(value === 'window' ? undefined : value)}
    >
      <MenuChoice value="window">Like the window</MenuChoice>
      <MenuChoice value="light">Light</MenuChoice>
      <MenuChoice value="dark">Dark</MenuChoice>
    </MenuChoices>
  </Menu>
)
