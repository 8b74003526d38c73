import { Copy, Pencil, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  Button,
  Dialog,
  DialogClose,
  Menu,
  MenuChoice,
  MenuChoices,
  MenuHeading,
  MenuItem,
  MenuLine,
  Popover,
  SubMenu,
  TextField,
} from '.'

const nothing = () => {}

export function AMenu() {
  const [engine, setEngine] = useState('codex')
  return (
    <Menu trigger={<Button data-open="menu">Open menu</Button>}>
      <MenuItem icon={<Pencil />} shortcut="F2" onSelect={nothing}>
        Rename
      </MenuItem>
      <MenuItem icon={<Copy />} shortcut="⌘C" onSelect={nothing}>
        Copy link
      </MenuItem>
      <SubMenu label="Move to">
        <MenuItem onSelect={nothing}>Website</MenuItem>
        <MenuItem onSelect={nothing}>Garden planner</MenuItem>
      </SubMenu>
      <MenuItem disabled onSelect={nothing}>
        Publish
      </MenuItem>
      <MenuLine />
      <MenuHeading>Engine</MenuHeading>
      <MenuChoices value={engine} onChange={setEngine}>
        <MenuChoice value="codex" detail="Quick and thorough">
          Codex
        </MenuChoice>
        <MenuChoice value="claude" detail="Long work, many files">
          Claude
        </MenuChoice>
      </MenuChoices>
      <MenuLine />
      <MenuItem icon={<Trash2 />} danger onSelect={nothing}>
        Delete chat
      </MenuItem>
    </Menu>
  )
}

export const APopover = () => (
  <Popover trigger={<Button data-open="popover">Open popover</Button>} label="Context">
    The engine sees 12 files of this project.
  </Popover>
)

export function ADialog() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button data-open="dialog" onClick={() => setOpen(true)}>
        Open dialog
      </Button>
      <Dialog
        open={open}
        onOpenChange={setOpen}
        title="Rename chat"
        description="The name shows in the sidebar and in the window’s title."
        actions={
          <>
            <DialogClose>
              <Button look="quiet">Cancel</Button>
            </DialogClose>
            <Button look="primary">Rename</Button>
          </>
        }
      >
        <TextField label="Name" defaultValue="Watering plan for the greenhouse" />
      </Dialog>
    </>
  )
}

export function AQuestion() {
  const [open, setOpen] = useState(false)
  const decline = useRef<HTMLButtonElement>(null)
  return (
    <>
      <Button data-open="question" onClick={() => setOpen(true)}>
        Ask
      </Button>{' '}
      <Menu trigger={<Button>Ask from a menu</Button>}>
        <MenuItem onSelect={() => setOpen(true)}>Run the tests</MenuItem>
      </Menu>
      <Dialog
        isQuestion
        open={open}
        onOpenChange={setOpen}
        title="Run this command?"
        description="Codex wants to run “npm test” in Garden planner."
        firstFocus={decline}
        actions={
          <>
            <DialogClose>
              <Button ref={decline}>Decline</Button>
            </DialogClose>
            <Button look="primary">Run once</Button>
          </>
        }
      />
    </>
  )
}
