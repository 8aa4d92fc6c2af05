// Signs each Windows program file that the packager makes, as the brand that is being built.
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { findBrand } from './brand.ts'

/** Brought by the machine that holds the certificates. */
export const SIGNING_SCRIPT = join(import.meta.dirname, '../scripts/sign-win-binary')

interface Signed {
  success: true
  stdout: string
  stderr: string
}

export async function winsign(
  configuration?: { path?: string },
  script = SIGNING_SCRIPT,
): Promise<Signed | undefined> {
  if (!configuration?.path) {
    console.error('Error: Missing configuration object or configuration.path')
    throw new Error('Missing required configuration path')
  }
  const { assetName, windowsSignBrand } = findBrand()
  if (!windowsSignBrand) {
    console.log('No windowsSignBrand configured, skipping signing.')
    return undefined
  }
  console.log(`${assetName}: Signing for Windows... ${configuration.path} as ${windowsSignBrand}`)
  // As arguments, never as a command line: a file's name may hold anything.
  const args = [script, configuration.path, windowsSignBrand]
  try {
    const { stdout, stderr } = await promisify(execFile)('bash', args)
    if (stderr) console.warn(stderr)
    console.log(`${stdout}Windows signing script finished successfully.`)
    return { success: true, stdout: stdout.trim(), stderr: stderr.trim() }
  } catch (error) {
    const { code, stdout, stderr } = error as { code: number | string; stdout: string; stderr: string }
    console.error('Windows signing script execution failed.', { stderr, stdout, command: args, code })
    throw Object.assign(new Error(`Windows signing script execution failed with code ${code}.`), {
      stdout,
      stderr,
      code,
    })
  }
}
