// What a package for Windows' store needs beside the program: its manifest, and the feed that announces it.
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { MsixConfig } from '#host/brand/oemList.ts'
import { outputFolderOf } from '../brand.ts'

export interface MsixManifestOptions {
  /** The asset name of the brand. */
  brand: string
  appName: string
  companyName: string
  description: string
  /** Four numbers, as in "1.2.3.0". */
  msixVersion: string
  msix: MsixConfig
}

const escapeText = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
const escape = (text: string) => escapeText(text).replaceAll('"', '&quot;')

/** Gives the path of the manifest. */
export function buildMsixManifest(options: MsixManifestOptions): string {
  const { brand, appName, companyName, description, msixVersion, msix } = options
  const values: Record<string, string> = {
    '{{PACKAGE_NAME}}': msix.identityName,
    '{{APP_NAME}}': escape(appName),
    '{{PUBLISHER_NAME}}': escape(companyName),
    '{{PUBLISHER_DN}}': escapeText(msix.publisher).replaceAll("'", '&apos;'),
    '{{VERSION}}': msixVersion,
    '{{DESCRIPTION}}': escape(description),
    '{{APPLICATION_ID}}': msix.applicationId,
    $targetnametoken$: escape(appName),
  }
  const template = readFileSync(join(import.meta.dirname, 'appxmanifest.xml'), 'utf8')
  const path = join(outputFolderOf(brand), 'appxmanifest.generated.xml')
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(
    path,
    template.replace(/\{\{\w+\}\}|\$targetnametoken\$/g, (token) => values[token] ?? token),
  )
  return path
}

/** Gives the path of the feed, as the packager wants to hear of further files. */
export function buildMsixUpdateYml(msixPath: string, version: string): string[] {
  const content = readFileSync(msixPath)
  const [name, checksum] = [basename(msixPath), createHash('sha512').update(content).digest('base64')]
  const path = join(dirname(msixPath), 'latest-msix.yml')
  writeFileSync(
    path,
    `version: ${version}
files:
  - url: ${name}
    sha512: ${checksum}
    size: ${content.length}
path: ${name}
sha512: ${checksum}
releaseDate: '${new Date().toISOString()}'
`,
  )
  return [path]
}
