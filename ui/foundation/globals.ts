// Facts about this build of the pages.
import { version } from '../../package.json'

/** Set by the build; absent in tests. */
declare const __GIT_REVISION__: string | undefined

export const Globals = {
  VARNOK_WEB_VERSION: version,
  /** The commit in short, empty when the build has none. */
  GIT_REVISION: typeof __GIT_REVISION__ === 'string' ? __GIT_REVISION__ : '',
}
