import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import type { BrowserCommand } from 'vitest/node'
import { findBrowser } from './src/host/window/browser.ts'

const views = ['src/**/*.view.test.ts', 'src/core/ui/**/*.test.ts']
const pages = 'src/**/*.chromium.test.ts'
/** They begin with the sample company and no users. */
const setupFiles = 'src/core/ui/testpage.ts'

/** Draws a page as the desktop program does. */
const drawPDF: BrowserCommand<[page: string]> = async ({ context }, page) => {
  const tab = await context.newPage()
  await tab.setContent(page)
  return (await tab.pdf({ preferCSSPageSize: true, printBackground: true })).toString('base64')
}

/** A busy machine isn't a fault. */
const patience = { testTimeout: 600_000, hookTimeout: 600_000, expect: { poll: { timeout: 20_000 } } }

export default defineConfig({
  test: {
    projects: [
      { test: { name: 'rules', ...patience, include: ['src/**/*.test.ts'], exclude: [...views, pages] } },
      { test: { name: 'views', ...patience, include: views, exclude: [pages], setupFiles, environment: 'happy-dom' } },
      {
        // What is found late reloads the page in the middle of a test, and the run never ends.
        optimizeDeps: {
          include: [
            '@cantoo/pdf-lib',
            '@zumer/snapdom',
            'axe-core',
            'fflate',
            'hucre',
            'hucre/xlsx',
            'idb',
            'idiomorph',
            'lucide-static',
            'qrcode',
          ],
        },
        test: {
          name: 'chromium',
          ...patience,
          setupFiles,
          include: [pages],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findBrowser(), args: ['--no-sandbox'] },
              contextOptions: { reducedMotion: 'reduce' },
            }),
            instances: [{ browser: 'chromium' }],
            commands: { drawPDF },
          },
        },
      },
      // Journeys through the built program. Each starts browsers of its own, so they come last and few at a time.
      {
        test: {
          name: 'journeys',
          ...patience,
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
          include: ['e2e/**/*.test.ts'],
        },
      },
    ],
  },
})
