import type {
  Attachment,
  ContextPack,
  DirListing,
  DocSourceAcknowledgement,
  DocStats,
  FileIndex,
  FileRead,
  GoogleDocAnswer,
  GoogleDocRequest,
  MarkdownVersion,
  NuvroLogEntry,
  OpenedMarkdown,
  PdfFileRead,
  PublishDocAnswer,
  PublishDocRequest,
  RenderedDocument,
  Result,
} from '../../src/types'
import { bareRequest, event, request } from '../kinds'

interface File {
  filePath: string
}

/**
 * The address of a member's or feature's document. Each has a folder of its own in the project, with a document and a
 * log.
 */
interface TeamDocument {
  type: 'team' | 'feature'
  slug: string
}

/** Files and documents: reading, writing, watching, publishing, and attachments of messages. */
export const files = {
  listDir: request<{ dirPath: string }, DirListing>().args('dirPath'),
  readFile: request<File, FileRead>().args('filePath'),
  readPdfFile: request<File & { rootPath: string }, PdfFileRead>().args('filePath', 'rootPath'),
  /**
   * If `expectedContent` is given and the file has changed meanwhile, nothing is written, and `diskContent` is
   * returned.
   */
  writeFile: request<
    File & { content: string; expectedContent?: string },
    Result<{ diskContent?: string }>
  >().args('filePath', 'content', 'expectedContent'),
  deleteFile: request<File, Result>().args('filePath'),
  /** Use `renameDoc` for a document: it keeps the versions. */
  renameFile: request<File & { newName: string }, Result<{ path?: string }>>().args('filePath', 'newName'),
  openLocalFile: request<File, Result<{ path?: string }>>().args('filePath'),

  // Markdown documents.
  listMarkdownFiles: request<
    { root: string; all: boolean },
    FileIndex & { root: string; error?: string }
  >().from((root: string, options?: { all?: boolean }) => ({ root, all: Boolean(options?.all) })),
  openDocByPath: request<File, Result<Partial<OpenedMarkdown>>>().args('filePath'),
  renameDoc: request<
    { oldPath: string; newName: string },
    Result<{ path?: string; unchanged?: boolean }>
  >().args('oldPath', 'newName'),
  markdownVersions: request<
    File & { id?: string },
    {
      versions?: MarkdownVersion[]
      content?: string
      error?: string
    }
  >().args('filePath', 'id'),
  /**
   * With `replaces`, the texts that the file may contain, the draft is only held. It is saved if the page closes before
   * it has saved it.
   */
  keepMarkdownDraft: request<File & { content: string; replaces?: string[] }, Result>().args(
    'filePath',
    'content',
    'replaces',
  ),
  watchDoc: request<File, Result>().on('tarquen:doc-watch-start').args('filePath'),
  unwatchDoc: bareRequest<{ ok: boolean }>().on('tarquen:doc-watch-stop'),
  onDocChanged: event<{ path: string }>(),
  onOpenMarkdownFile: event<OpenedMarkdown>().held(),
  /** Returns the files that the system opened before a window could show them. */
  notifyMarkdownViewerReady: bareRequest<OpenedMarkdown[]>().on('tarquen:markdown-viewer-ready'),

  exportDocPdf: request<RenderedDocument, Result<{ status?: string; path?: string }>>(),
  exportDocGdoc: request<GoogleDocRequest, GoogleDocAnswer>(),

  // Documents published under a link on the web.
  publishDoc: request<PublishDocRequest, PublishDocAnswer>(),
  /** Without a `url`, the document isn't on the web as far as we know. */
  getPublishedPage: request<{ sourcePath?: string }, PublishDocAnswer>(),
  updatePublishedDoc: request<
    { sourcePath?: string; isPublished?: boolean; requireAuth?: boolean },
    Result<{ status?: string }>
  >(),
  getDocAnalytics: request<
    { sourcePath?: string },
    Result<Partial<DocStats> & { status?: string; lastViewAt?: string | null }>
  >(),
  getDocSource: request<
    { sourcePath?: string; acknowledge?: DocSourceAcknowledgement },
    Result<{
      status?: string
      sourceMd?: string
      updatedAt?: string
      serverNewer?: boolean
      identity?: string
      localStamp?: string
    }>
  >(),

  // The documents of members and features in a project.
  readNuvroDoc: request<TeamDocument, { content: string | null }>().args('type', 'slug'),
  readProjectNuvroDoc: request<TeamDocument & { projectPath: string }, { content: string | null }>().args(
    'projectPath',
    'type',
    'slug',
  ),
  listProjectNuvroLogs: request<TeamDocument & { projectPath: string }, NuvroLogEntry[]>().args(
    'projectPath',
    'type',
    'slug',
  ),
  appendProjectNuvroLog: request<
    TeamDocument & {
      projectPath: string
      threadId: string
      threadTitle: string
      userText: string
      assistantText: string
      feature?: string
      teamMember?: string
    },
    Result<{ path?: string }>
  >(),
  readCwdNuvro: request<{ cwd: string }, { content: string | null }>().args('cwd'),
  readProjectNuvroConfig: request<{ cwd: string }, { agent_id?: string; agent_name?: string }>().args('cwd'),

  listSlashCommands: request<
    { projectPath: string; refresh: boolean },
    Result<{ commands: { name: string; description: string }[] }>
  >().from((projectPath: string, refresh?: boolean) => ({ projectPath, refresh: refresh ?? false })),
  readSlashSkill: request<
    { projectPath: string; name: string },
    Result<{ found?: boolean; name?: string; path?: string; content?: string }>
  >().args('projectPath', 'name'),
  buildLocalContextPack: request<{ cwd?: string; message: string; threadId?: string }, ContextPack>(),

  // Attachments of a message.
  pickImage: bareRequest<Attachment | null>(),
  pickAttachments: bareRequest<Attachment[]>(),
  pickDoc: bareRequest<Pick<Attachment, 'path' | 'name'>[]>(),
  prepareAttachments: request<{ attachments: Attachment[] }, Attachment[]>().args('attachments'),
  /** The page passes a dropped file, never a path: `page.ts` looks up the path. */
  pathForFile: request<{ filePath: string }, string>().on('tarquen:approve-native-file'),
  savePastedImage: request<{ name: string; mimeType: string; dataUrl: string }, Attachment | null>(),
  readImagePreview: request<{ path: string }, string | null>().args('path'),
  readDocImage: request<{ path: string }, string | null>().args('path'),
  generateVisualSummary: request<
    { message: string; context?: { role: 'user' | 'assistant'; text: string }[] },
    Result<{ dataUrl?: string; path?: string; prompt?: string; model?: string; generatedAt?: string }>
  >(),
}
