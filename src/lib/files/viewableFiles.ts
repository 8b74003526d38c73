/** What people look at, and nothing that runs. */
const VIEWABLE_EXTS = new Set(
  [
    'mp4 mov m4v webm mkv avi mp3 wav m4a aac aiff flac ogg',
    'png jpg jpeg gif webp heic heif bmp tif tiff svg',
    'pdf txt csv tsv json rtf html htm docx doc xlsx xls pptx ppt key pages numbers epub',
  ].flatMap(group => group.split(' ')),
)

export const isViewableFilePath = (path: string): boolean => VIEWABLE_EXTS.has(fileExt(path))

const fileExt = (path: string): string => /\.([a-z\d]+)$/i.exec(path)?.[1]?.toLowerCase() ?? ''
