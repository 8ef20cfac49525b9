// The formula page's script: what the host app may call.
import { vantorFitFormula, vantorRenderFormula } from './formula'
import { followActionLinks, vantorRenderMath } from './text-block'

followActionLinks()
Object.assign(window, { vantorRenderFormula, vantorFitFormula, vantorRenderMath })
