// Rewrites the loops in which libraries for old browsers collect the rest of a function's arguments. The minifier would
// shorten them to loops that copy the arguments twice: mails took three times as long to clean.
import type { Plugin } from 'vite'

const LOOP =
  /for \(var (_len\d*) = arguments\.length, (\w+) = new Array\([^;]+\), (_key\d*) = (\d+); \3 < \1; \3\+\+\) \2\[[^\]]+\] = arguments\[\3\];/g

export const restArgumentsPlugin = (): Plugin => ({
  name: 'rest-arguments',
  transform: {
    filter: { id: /node_modules/, code: LOOP },
    handler: (code) => ({
      code: code.replaceAll(
        LOOP,
        'var $2 = []; for (var $3 = $4; $3 < arguments.length; $3++) $2.push(arguments[$3]);',
      ),
      // The new code stays on its line, so the source map still fits.
      map: null,
    }),
  },
})
