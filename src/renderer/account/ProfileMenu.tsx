import { ChevronRight, CircleUser, LogIn, LogOut, Settings, SunMoon, Trophy } from 'lucide-react'
import { DropdownMenu as Radix } from 'radix-ui'
import { type ReactNode, useId } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { useThemeChoice } from '../look/useThemeChoice'
import { SettingsButton } from '../settings/SettingsButton'
import { Button, MenuChoice, MenuChoices, MenuLine } from '../ui'
import { isSignedIn } from './account'
import './account.css'
import { accountOf } from './accountOf'

const MARGIN = 8

/** At the foot of the sidebar: who is signed in, and what is theirs. */
export function ProfileMenu() {
  const workbench = useWorkbench()
  const account = accountOf(workbench)
  const { dialogs } = workbench
  const config = useStore(account.state, state => state.config)
  const isIn = isSignedIn(config)
  const id = useId()
  const signedOut = config?.signInExpired ? 'Sign-in expired' : 'Not signed in'
  return (
    <div className="account">
      <Radix.Root>
        <Radix.Trigger asChild>
          {/* It is heard as it is seen, and then by what it does. */}
          <Button
            id={id}
            look="quiet"
            aria-label="Open profile menu"
            aria-labelledby={`${id}-person ${id}`}
            icon={<CircleUser />}
          >
            <span id={`${id}-person`}>{config && (isIn ? config.userEmail || 'Signed in' : signedOut)}</span>
          </Button>
        </Radix.Trigger>
        <Radix.Portal>
          <Radix.Content
            className="ui-float ui-menu"
            aria-labelledby={id}
            side="top"
            align="start"
            sideOffset={MARGIN}
            collisionPadding={MARGIN}
            data-native-page-overlay=""
          >
            {isIn ? (
              <ProfileMenuItem icon={<Trophy />} label="Profile" onSelect={() => account.showProfile(true)} />
            ) : (
              <ProfileMenuItem icon={<LogIn />} label="Sign in" onSelect={() => account.showSignIn(true)} />
            )}
            <ProfileMenuItem icon={<Settings />} label="Settings" onSelect={() => dialogs.openSettings()} />
            <ThemeMenu />
            {config?.signedIn && (
              <>
                <MenuLine />
                {/* What is left of a sign-out that failed shows in the account's settings. */}
                <ProfileMenuItem
                  icon={<LogOut />}
                  label="Sign out"
                  danger
                  onSelect={() => account.signOut().catch(() => dialogs.openSettings('account'))}
                />
              </>
            )}
          </Radix.Content>
        </Radix.Portal>
      </Radix.Root>
      <SettingsButton />
    </div>
  )
}

function ThemeMenu() {
  const { options, value, onChange } = useThemeChoice()
  return (
    <Radix.Sub>
      <ProfileMenuItem
        icon={<SunMoon />}
        label="Theme"
        trailing={options.find(option => option.value === value)?.label}
      />
      <Radix.Portal>
        <Radix.SubContent
          className="ui-float ui-menu"
          sideOffset={4}
          collisionPadding={MARGIN}
          data-native-page-overlay=""
        >
          <MenuChoices value={value} onChange={onChange}>
            {options.map(option => (
              <MenuChoice key={option.value} value={option.value}>
                {option.label}
              </MenuChoice>
            ))}
          </MenuChoices>
        </Radix.SubContent>
      </Radix.Portal>
    </Radix.Sub>
  )
}

interface ProfileMenuItemProps {
  icon: ReactNode
  label: string
  trailing?: ReactNode
  danger?: boolean
  /** Without it, the row opens the submenu that it stands in. */
  onSelect?: () => void
}

function ProfileMenuItem({ icon, label, trailing, danger, onSelect }: ProfileMenuItemProps) {
  const Item = onSelect ? Radix.Item : Radix.SubTrigger
  return (
    <Item
      className="ui-menu-item account-menu-item"
      data-profile-menu-item={label}
      data-dimmed={danger}
      onSelect={onSelect}
    >
      {icon}
      <span>{label}</span>
      {trailing && <small>{trailing}</small>}
      {!onSelect && <ChevronRight />}
    </Item>
  )
}
