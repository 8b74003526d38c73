/**
 * What the names of files end in. Some are also a country's or a registry's: those are here unless far more sites than
 * files end so (.ai, .pl, .sh).
 */
const FILE_ENDINGS = new Set(
  [
    'pdf doc docx gdoc odt rtf txt md markdown tex bib pages epub mobi scriv log',
    'xls xlsx xlsm ods csv tsv numbers ppt pptx odp key',
    'png jpg jpeg gif webp heic heif bmp tif tiff svg psd eps raw dng sketch fig xcf indd dwg blend stl',
    'mov mkv avi webm wmv flv mp3 mp4 m4a m4v wav aac aiff flac ogg mid srt',
    'zip tar gz tgz bz 7z rar dmg pkg iso exe msi apk jar bak tmp torrent',
    'json xml yaml yml toml ini conf env sql db sqlite dat plist',
    'html htm css scss js cjs mjs jsx ts cts mts tsx py ipynb rb java kt swift go cpp php lua bat',
    'eml msg mbox pst ics vcf vcard webloc pem crt kdbx ttf otf woff',
  ].flatMap(group => group.split(' ')),
)

/** Whether a word with a dot in it is a file's name. As a web address, "divorce-papers.pdf" would tell the network of it. */
export function isFileName(word: string): boolean {
  const ending = /^(?!www\.)[^/:?#]*\.([a-z\d]+)(?:[?#].*)?$/i.exec(word)?.[1]
  return ending !== undefined && FILE_ENDINGS.has(ending.toLowerCase())
}

/** The last part of a path of any system; the root stays as it is. */
export const fileNameOf = (path: string): string => path.split(/[/\\]/).findLast(Boolean) ?? path
