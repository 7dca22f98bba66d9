import fs from 'node:fs/promises';
import path from 'node:path';
import type { Main } from '@main/app/types';
import { artifact } from '@shared/artifacts/bridge';
import { BrowserAnnotationAssetStore } from './screenshots/assetStore';
import { registerWebViewRequests } from './webViews';

/** Lets the window show other sites, and keeps the pictures of what the user marks there. */
export function startBrowser({ bridge, shell }: Main) {
  const { app, userData } = shell.app.paths;
  let guestScript: Promise<string> | undefined;
  registerWebViewRequests(bridge, () => {
    guestScript ??= fs.readFile(path.join(app, 'dist/guest.js'), 'utf8');
    return guestScript;
  });
  bridge.handleFrom(artifact.clearBrowserCookies, 'The cookies could not be deleted', page =>
    page.forgetSites('cookies'),
  );
  bridge.handleFrom(artifact.clearBrowserCache, 'The cache could not be emptied', page => page.forgetSites('cache'));

  const screenshots = new BrowserAnnotationAssetStore(path.join(userData, 'browser-annotations'));
  const failure = 'The screenshot is not available';
  bridge.handle(artifact.saveBrowserAnnotationAsset, failure, async input => ({
    asset: await screenshots.save(input),
  }));
  bridge.handle(artifact.readBrowserAnnotationAsset, failure, async identity => {
    const { dataUrl } = await screenshots.read(identity);
    return { dataUrl };
  });
  bridge.handle(artifact.deleteBrowserAnnotationAsset, failure, identity => screenshots.delete(identity));
  bridge.handle(artifact.deleteBrowserAnnotationBatchAssets, failure, identity => screenshots.deleteBatch(identity));
  return { screenshots };
}
