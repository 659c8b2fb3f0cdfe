/*
 * Translates file extensions into MIME types through one table. A single file is looked up by the
 * extension of its name, while a file chooser gets a joined list built from group names,
 * extensions or a mix of both. Groups are expanded with the table of file types, so an extension
 * added there also needs an entry here before a chooser can offer it by its MIME type.
 */
import { split } from '../text'
import { fileTypeGroups } from './kinds'
import { getFileName } from './paths'

/**
 * Keys are in lower case and start with the dot; both lookups below build their keys that way.
 */
export const mimeTypes: Record<string, string> = {
  '.txt': 'text/plain',
  '.xml': 'text/plain',
  '.html': 'text/html',
  '.md': 'text/markdown',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.php': 'text/x-php',
  '.sql': 'text/x-sql',
  '.py': 'text/x-python',
  '.java': 'text/x-java-source',
  '.rb': 'text/x-ruby',
  '.sh': 'text/x-shellscript',
  '.pl': 'text/x-perl',
  '.bmp': 'image/bmp',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.heic': 'image/heic',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.mp4': 'video/mp4',
  '.mpeg': 'video/mpeg',
  '.mpg': 'video/mpeg',
  '.mov': 'video/quicktime',
  '.wmv': 'video/x-ms-wmv',
  '.flv': 'video/x-flv',
  '.webm': 'video/webm',
  '.ogg': 'video/ogg',
  '.avi': 'video/x-msvideo',
  '.mkv': 'video/x-matroska',
  '.pdf': 'application/pdf',
  '.rtf': 'application/rtf',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.wps': 'application/vnd.ms-works',
  '.rar': 'application/vnd.rar',
  '.zip': 'application/zip',
  '.7z': 'application/x-7z-compressed',
  '.gz': 'application/gzip',
  '.tgz': 'application/gzip',
  '.tar': 'application/x-tar',
}

/** The MIME type for a file's name or path; '' if the extension isn't known. */
export function mimeOf(path: unknown): string {
  // The default covers both a name without an extension and a value that isn't a path; the key is
  // then ".", which has no entry.
  const [, , extension = ''] = getFileName(path) || []
  return mimeTypes[`.${extension.toLowerCase()}`] ?? ''
}

const SHOWN_GROUPS = ['image', 'audio', 'video']

/** The MIME types for groups and extensions, as a file chooser expects them, joined by ",". */
export function getMimetype(kinds: string | string[]): string {
  const types = split(kinds).flatMap((kind) => {
    if (SHOWN_GROUPS.includes(kind)) return `${kind}/*`
    // A kind that isn't a group counts as an extension, with or without its dot: ".gz" becomes
    // "gz".
    const extensions = fileTypeGroups[kind]?.value ?? [kind.replace(/^\./, '')]
    return extensions.map((extension) => mimeTypes[`.${extension.toLowerCase()}`] ?? '')
  })
  // Unknown extensions drop out, and if nothing is left, the chooser accepts every file.
  return [...new Set(types.filter(Boolean))].join(',') || '*/*'
}
