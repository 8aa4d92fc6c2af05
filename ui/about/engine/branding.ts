// The engine that brings an operator's brand to the page. It is there before the sign-in, whose form wears it too.
import { applyCustomBrandingStyle } from '#ui/about/engine/customStyle.ts'
import { constructFromJSONObject, download } from '#ui/about/engine/softBrand.ts'

export const branding = { applyCustomBrandingStyle, constructFromJSONObject, download }
