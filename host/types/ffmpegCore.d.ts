// As much of FFmpeg's WebAssembly build as a conversion uses; it brings no types.
declare module '@ffmpeg/core' {
  interface Core {
    FS: {
      writeFile(name: string, data: Uint8Array): void
      readFile(name: string): Uint8Array<ArrayBuffer>
    }
    /** Answers with the exit code. */
    exec(...args: string[]): number
    setLogger(take: (line: { message: string }) => void): void
  }
  export default function createCore(options: {
    /** Answers with what the instance exports. */
    instantiateWasm: (
      imports: WebAssembly.Imports,
      receive: (instance: WebAssembly.Instance) => void,
    ) => WebAssembly.Exports
  }): Promise<Core>
}
