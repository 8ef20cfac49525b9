import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { pdfKitStyle } from './build/pdf-kit-style.mjs'
import { findChromium } from './host/chromium.mjs'

// What happens once on a busy machine shall not decide about a change; what is broken fails again.
const retry = process.env.CI ? 2 : 0

// Plain modules are tested in Node. A `*.page.test.ts` runs inside a page, where it needs a document; a `*.site.test.ts`
// drives the built site from outside, as the app does.
export default defineConfig({
  test: {
    // A busy machine takes its time to start the pages. Set for a project, this would count for nothing.
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,office,host,build}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts'],
          testTimeout: 60_000,
          retry,
          hookTimeout: 60_000,
        },
      },
      {
        plugins: [pdfKitStyle],
        // Found only while tests run, these would reload their page.
        optimizeDeps: {
          include: [
            'dingbat-to-unicode',
            'dompurify',
            'fflate',
            'pdfjs-dist/legacy/build/pdf.mjs',
            'pdfjs-dist/legacy/build/pdf.worker.mjs',
            'pdfjs-dist/legacy/web/pdf_viewer.mjs',
          ],
        },
        test: {
          name: 'page',
          include: ['{src,office}/**/*.page.test.ts'],
          setupFiles: ['host/test-patience.ts'],
          testTimeout: 60_000,
          retry,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
})
