// Finds the person in a picture with a small model, which runs in WebAssembly. Only a worker can load it.
import { loadAndCompile, loadLiteRt, Tensor } from '@litertjs/core'
import scriptUrl from '@litertjs/core/wasm/litert_wasm_compat_internal.js?url'
import wasmUrl from '@litertjs/core/wasm/litert_wasm_compat_internal.wasm?url'
import modelUrl from '@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite?url'

/** The size of the pictures that the model takes. */
const WIDTH = 256
const HEIGHT = 144

/**
 * The library loads a script of its own in a way that module workers don't have. So the script is loaded here first, and
 * the library finds it.
 */
async function loadLibrary(): Promise<void> {
  const silent = () => {}
  const define = (_needed: unknown, make: () => unknown) =>
    Object.assign(globalThis, { ModuleFactory: make() })
  Object.assign(globalThis, {
    define: Object.assign(define, { amd: true }),
    importScripts: silent,
    Module: { locateFile: () => wasmUrl, print: silent, printErr: silent },
  })
  await import(/* @vite-ignore */ scriptUrl)
  await loadLiteRt('')
}

/** Returns a function that gives the person in a picture as an opaque shape. The next call draws over that shape. */
export async function loadPersonMask(): Promise<(picture: ImageBitmap) => Promise<OffscreenCanvas>> {
  await loadLibrary()
  const model = await loadAndCompile(modelUrl, { accelerator: 'wasm' })

  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('There is no canvas to find the person on')
  const shape = new ImageData(WIDTH, HEIGHT)
  const colours = new Float32Array(WIDTH * HEIGHT * 3)

  return async (picture) => {
    context.drawImage(picture, 0, 0, WIDTH, HEIGHT)
    const { data } = context.getImageData(0, 0, WIDTH, HEIGHT)
    for (let from = 0, to = 0; from < data.length; from++)
      // Every fourth value is the opacity, which the model doesn't take.
      if (from % 4 !== 3) colours[to++] = (data[from] ?? 0) / 255
    const input = new Tensor(colours, [1, HEIGHT, WIDTH, 3])
    const [output] = await model.run([input])
    const likelihoods = (await output?.data()) ?? []
    for (let at = 0; at < likelihoods.length; at++) shape.data[at * 4 + 3] = Number(likelihoods[at]) * 255
    input.delete()
    output?.delete()
    context.putImageData(shape, 0, 0)
    return context.canvas
  }
}
