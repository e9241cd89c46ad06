/*
 * Shows the background music selector with sample music, for a page of controls. The query client
 * is filled when the module loads, and a router of its own renders the selector inside the
 * providers around it.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { CloudGenerationProvider } from '#ui/creation/cloud-generation-provider.tsx'
import { CreationWorkspaceProvider } from '#ui/creation/workspace/creation-workspace.tsx'
import { SpeechCapabilitiesProvider } from '#ui/creation/workspace/speech-capabilities.tsx'
import { Sheet } from '#ui/kit/parts/showcase/sheet.tsx'
import { BgmSelector } from './bgm-selector.tsx'

/**
 * Without this, returning to the window could fetch the list again and replace the samples.
 */
const queries = new QueryClient({ defaultOptions: { queries: { refetchOnWindowFocus: false } } })
// Cached data is found by its key alone, so this must stay equal to the key of the query that
// lists the music. The names differ, so they can serve as ids.
queries.setQueryData(
  ['cloud-assets', 'browser'],
  ['清晨微光', '店内歌单'].map(name => ({ id: name, kind: 'music', name })),
)

/** The selector needs a workspace, and that needs a router. */
const routeTree = createRootRoute({
  component: () => (
    <CreationWorkspaceProvider>
      <SpeechCapabilitiesProvider>
        <CloudGenerationProvider>
          <BgmSelector />
        </CloudGenerationProvider>
      </SpeechCapabilitiesProvider>
    </CreationWorkspaceProvider>
  ),
})
/**
 * The history is kept in memory, so this router neither reads nor changes the address of the page
 * around it.
 */
const router = createRouter({ routeTree, history: createMemoryHistory() })

/** For the page of all controls: the full selector, with its illustration. */
export const MusicSheet = () => (
  <Sheet title="背景音乐">
    <QueryClientProvider client={queries}>
      <RouterProvider router={router} />
    </QueryClientProvider>
  </Sheet>
)
