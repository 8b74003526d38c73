/** The folders and first files that make any folder a project. Once written, they belong to the project's people. */

export const SETUP_DIRS = [
  'nuvro',
  'nuvro/team',
  'nuvro/wiki',
  'nuvro/logs',
  'nuvro/runs',
  '.nuvro',
  '.nuvro/state',
]

/** In the order in which they are written. */
export const setupFiles = (setupVersion: string): [path: string, text: string][] => [
  [
    'nuvro/nuvro.md',
    `# Nuvro Project Setup

Version: ${setupVersion}

This folder is ready for Nuvro.

Nuvro uses these files to understand the project, keep tasks visible and leave proof after real work.

Agents may start here when the command-line tool is installed:

\`\`\`sh
nuvro nuvro.md
\`\`\`

The desktop application can use this project without a local command-line tool or any setup in a terminal.
`,
  ],
  [
    'nuvro/PERSONA.md',
    `# Persona

Write plainly.

Read the project before acting.

Ask before changing files, sending messages, or moving work outside the approved scope.
`,
  ],
  [
    'nuvro/MAP.md',
    `# Project Map

## Purpose

Not defined yet. Record the person's actual goal here before choosing an outcome for them.

## Project Ontology

- Purpose gives tasks their direction.
- Tasks in \`nuvro/TODO.md\` name the work, its owner and what proves that it is complete.
- People in \`nuvro/team/\` own tasks.
- Knowledge and decisions in \`nuvro/wiki/\` explain the work.
- Evidence in \`nuvro/logs/\` and \`nuvro/runs/\` supports completed work.
- Lessons in \`nuvro/lessons.md\` inform the next task.

## Start Here

- Tasks: \`nuvro/TODO.md\`
- Team: \`nuvro/team/\`
- Wiki: \`nuvro/wiki/\`
- Logs: \`nuvro/logs/\`

## Update Rule

When a durable source moves or a new major surface is added, update this map with file paths and short notes.
`,
  ],
  [
    'nuvro/TODO.md',
    `# TODO

No tasks captured yet.

Add the first concrete loop in plain English. Nuvro can turn it into scope, owner and proof.
`,
  ],
  ['nuvro/lessons.md', '# Lessons\n\nRecord project lessons here after work is verified.\n'],
  ['nuvro/team/README.md', '# Team\n\nProject members live here.\n'],
  ['nuvro/wiki/README.md', '# Wiki\n\nDurable project context lives here.\n'],
  ['nuvro/logs/README.md', '# Logs\n\nKeep proof notes and work receipts here.\n'],
]
