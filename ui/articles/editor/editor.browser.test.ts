import { type Browser, type CDPSession, chromium, type Frame, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { ArticleBlock } from '#common/articles/blocks.ts'
import { blockHtml } from '#common/articles/markup.ts'
import { dataPicture } from '#common/pictures.ts'
// biome-ignore lint/style/noRestrictedImports: the test, not the page, needs the browser
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import type {} from './trial/held.ts'
