/*
 * Locates plug-in directories in the runtime, the user's data and the source tree, and reads the
 * manifests in them. The listing methods pass a directory, or null, to shared helpers that keep
 * subdirectories with a manifest and then read its id. Before a start, `prepareRuntime` copies
 * local plug-ins into the runtime and then deletes external ones from the runtime's own plug-in
 * directories. Nothing is cached, so each call sees the current state of the disk.
 */
import fs from 'node:fs';
import path from 'node:path';
import { isDirectory, readJsonFile } from '@main/ground/files';
import { isRecord } from '@shared/json';
import { listRuntimeRootCandidates, type ProgramPlace } from './runtimeDirectory';

const THIRD_PARTY_EXTENSIONS_DIR = 'third-party-extensions';
const LOCAL_EXTENSIONS_DIR = 'openclaw-extensions';
const MANIFEST_NAME = 'openclaw.plugin.json';

/** Old ids of renamed plug-ins. */
const RENAMED_PLUGIN_IDS = ['feishu-openclaw-plugin'];

/**
 * `directoryId` is the folder's name and `pluginId` the trimmed id from its manifest. The two can
 * differ.
 */
export interface OpenClawExtensionManifestEntry {
  directoryId: string;
  pluginId: string;
  directory: string;
  manifestPath: string;
  source: 'bundled' | 'local';
}

/**
 * `sourceDir` can be set while `copied` is empty, for example when the runtime has no directory to
 * copy into.
 */
export interface LocalExtensionSyncResult {
  sourceDir: string | null;
  copied: string[];
}

/** Manages the directories of the runtime's plug-ins. A missing directory counts as empty. */
export class RuntimeExtensions {
  constructor(private readonly place: ProgramPlace) {}

  /** Returns the directory of the plug-ins shipped with the program. */
  findBundledExtensionsDir(): string | null {
    return this.findInRuntime(THIRD_PARTY_EXTENSIONS_DIR);
  }

  /** Returns the directory of the plug-ins built into the runtime. */
  findRuntimeBundledExtensionsDir(): string | null {
    return this.findInRuntime(path.join('dist', 'extensions'));
  }

  /** Returns the directory of the plug-ins installed by the user. They are kept after an upgrade. */
  findThirdPartyExtensionsDir(): string | null {
    // Has the same name as the directory in the runtime, but lies in the user's data. It is
    // created on demand, so null means that this failed.
    const directory = path.join(this.place.userData, THIRD_PARTY_EXTENSIONS_DIR);
    try {
      fs.mkdirSync(directory, { recursive: true });
      return directory;
    } catch {
      return null;
    }
  }

  /**
   * Here the id must be the directory's name, because the manifest is not read.
   */
  hasRuntimeBundledOpenClawExtension(id: string): boolean {
    const directory = this.findRuntimeBundledExtensionsDir();
    return directory !== null && fs.existsSync(path.join(directory, id, MANIFEST_NAME));
  }

  /**
   * Also true for local plug-ins, since the lookup covers both lists.
   */
  hasBundledOpenClawExtension(id: string): boolean {
    return this.resolveOpenClawExtensionPluginId(id) !== null;
  }

  /** Finds a plug-in by its id or directory and returns the id. */
  resolveOpenClawExtensionPluginId(id: string): string | null {
    const wanted = id.trim();
    if (!wanted) return null;
    const entries = this.listAvailableOpenClawExtensionManifests();
    // The first match wins, and bundled entries come before local ones. If the folder `foo-plugin`
    // declares the id `foo`, both names return `foo`.
    return entries.find(entry => entry.directoryId === wanted || entry.pluginId === wanted)?.pluginId ?? null;
  }

  listAvailableOpenClawExtensionManifests(): OpenClawExtensionManifestEntry[] {
    return [...this.listBundledOpenClawExtensionManifests(), ...this.listLocalOpenClawExtensionManifests()];
  }

  listBundledOpenClawExtensionManifests(): OpenClawExtensionManifestEntry[] {
    return readManifests(this.findBundledExtensionsDir(), 'bundled');
  }

  listLocalOpenClawExtensionManifests(): OpenClawExtensionManifestEntry[] {
    return readManifests(this.findLocalExtensionsDir(), 'local');
  }

  listBundledOpenClawExtensionIds(): string[] {
    return listExtensionIds(this.findBundledExtensionsDir());
  }

  listLocalOpenClawExtensionIds(): string[] {
    return listExtensionIds(this.findLocalExtensionsDir());
  }

  /** Updates the plug-ins before the gateway starts. */
  prepareRuntime(root: string): void {
    // The copies survive the clean-up below, because they go to a different directory from the two
    // that it searches.
    const { copied } = this.syncLocalOpenClawExtensionsIntoRuntime(root);
    if (copied.length) console.log(`[OpenClaw] synced local extensions: ${copied.join(', ')}`);
    // Local ids are folder names here, not manifest ids, because the clean-up looks for folders.
    // The set below removes duplicates between the three sources.
    const external = [...this.listDeclaredPluginIds(), ...this.listLocalOpenClawExtensionIds(), ...RENAMED_PLUGIN_IDS];
    const removed = cleanupStaleThirdPartyPluginsFromBundledDir(root, [...new Set(external)]);
    if (removed.length) console.log(`[OpenClaw] cleaned stale plugins from bundled scan dirs: ${removed.join(', ')}`);
  }

  syncLocalOpenClawExtensionsIntoRuntime(root: string): LocalExtensionSyncResult {
    const sourceDir = this.findLocalExtensionsDir();
    const targetDir = path.join(root, THIRD_PARTY_EXTENSIONS_DIR);
    // The target is not created: a runtime without it gets no copies.
    if (!sourceDir || !isDirectory(targetDir)) return { sourceDir, copied: [] };
    const copied = listSubdirectories(sourceDir);
    for (const name of copied) {
      // Merges into an existing copy: files with the same name are overwritten, and files that
      // exist only in the target stay.
      fs.cpSync(path.join(sourceDir, name), path.join(targetDir, name), { recursive: true, force: true });
    }
    return { sourceDir, copied };
  }

  private findInRuntime(name: string): string | null {
    // Takes the first root that contains this directory, so two names can be found in different
    // roots.
    return (
      listRuntimeRootCandidates(this.place)
        .map(root => path.join(root, name))
        .find(isDirectory) ?? null
    );
  }

  /** Returns the extensions in the source tree. Installed programs have none. */
  private findLocalExtensionsDir(): string | null {
    if (this.place.packaged) return null;
    // The program's own directory goes before the working directory.
    return [this.place.app, process.cwd()].map(base => path.join(base, LOCAL_EXTENSIONS_DIR)).find(isDirectory) ?? null;
  }

  private listDeclaredPluginIds(): string[] {
    const runtime = readJsonFile(path.join(this.place.app, 'package.json'))?.openclaw;
    const declared = isRecord(runtime) && runtime.plugins;
    if (!Array.isArray(declared)) return [];
    // The ids become part of paths that are deleted, so `[{ id: 'foo' }, { id: '../foo' }, null]`
    // yields only `foo`.
    return declared.map(plugin => plugin?.id).filter(id => typeof id === 'string' && isPlainName(id));
  }
}

/** Removes the user's plug-ins from the runtime's own directories, where it refuses them. */
export function cleanupStaleThirdPartyPluginsFromBundledDir(root: string, pluginIds: string[]): string[] {
  const removed: string[] = [];
  for (const id of pluginIds) {
    // An id found in both places is deleted twice and so appears twice in the result.
    for (const directory of [path.join(root, 'dist', 'extensions', id), path.join(root, 'extensions', id)]) {
      try {
        if (!isDirectory(directory)) continue;
        fs.rmSync(directory, { recursive: true });
        removed.push(id);
      } catch {
        // In use by another program. The next start tries again.
      }
    }
  }
  return removed;
}

/** Checks names before deleting, so that a name can't lead out of the directory. */
const isPlainName = (name: string) => name !== '' && name !== '.' && name !== '..' && !/[\\/]/.test(name);

/**
 * Symbolic links to directories are left out, because the entry describes the link itself. An
 * unreadable directory throws.
 */
function listSubdirectories(directory: string): string[] {
  return fs
    .readdirSync(directory, { withFileTypes: true })
    .filter(entry => entry.isDirectory())
    .map(entry => entry.name);
}

function listExtensionIds(directory: string | null): string[] {
  if (!directory) return [];
  try {
    // Only the manifest's existence counts here, so a folder with an unusable manifest is still
    // listed.
    return listSubdirectories(directory).filter(name => fs.existsSync(path.join(directory, name, MANIFEST_NAME)));
  } catch {
    return [];
  }
}

function readManifests(directory: string | null, source: 'bundled' | 'local'): OpenClawExtensionManifestEntry[] {
  return listExtensionIds(directory).flatMap(directoryId => {
    // `directory` can't be null here, because null gives an empty list of ids and this callback
    // never runs.
    const extension = path.join(directory!, directoryId);
    const manifestPath = path.join(extension, MANIFEST_NAME);
    const id = readJsonFile(manifestPath)?.id;
    const pluginId = typeof id === 'string' ? id.trim() : '';
    // An empty array makes `flatMap` drop the entry, as when the id is missing, blank or not a
    // string.
    return pluginId ? [{ directoryId, pluginId, directory: extension, manifestPath, source }] : [];
  });
}
