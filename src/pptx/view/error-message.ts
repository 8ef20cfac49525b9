/*
 * Builds the text for a failed presentation by joining translated pieces: the message in each
 * case, then the stage, the detail and a hint where there is one to give.
 */
import type { MessageKey, Translator } from '../../locales'
import type { PptxDiagnosticError } from '../diagnostic-error'

type Hinted = 'PPTX_INVALID_ZIP' | 'PPTX_WORKER_FAILED' | 'PPTX_NO_SLIDES'

/**
 * Typed as strings so that includes takes any code, while satisfies still checks each entry
 * against Hinted.
 */
const hints: readonly string[] = ['PPTX_INVALID_ZIP', 'PPTX_WORKER_FAILED', 'PPTX_NO_SLIDES'] satisfies Hinted[]

const withoutPrefix = (text: string) => text.replace(/^Error:\s*/i, '').trim()

/** What went wrong with a presentation, at which step, and what may help. */
export const formatPptxDiagnostic = ({ code, stage, detail }: PptxDiagnosticError, translate: Translator) => {
  const message = translate(`presentation.error.${code}` satisfies MessageKey)
  // Compared without its prefix, so that a detail that only repeats the message isn't shown twice.
  const cause = withoutPrefix(detail)
  return [
    translate('presentation.error.message', { title: translate('presentation.error.parseFailed'), message }),
    stage && translate('presentation.error.stage', { stage }),
    cause && cause !== message ? translate('presentation.error.detail', { detail: cause }) : '',
    hints.includes(code)
      ? translate('presentation.error.hint', { hint: translate(`presentation.hint.${code as Hinted}`) })
      : '',
  ].join('')
}
