// As much of the library as the conversion worker uses; it brings no types.
declare module '@ffmpeg/core' {
  interface Core {
    FS: {
      writeFile(name: string, data: Uint8Array): void
      readFile(name: string): Uint8Array<ArrayBuffer>
      unlink(name: string): void
    }
    /** Answers with the exit code. */
    exec(...args: string[]): number
    reset(): void
  }
  export default function createCore(options: { mainScriptUrlOrBlob: string }): Promise<Core>
}
