/** The temporary files in one working directory. Sizes are in bytes. */
export interface CoworkTempDirUsage {
  cwd: string;
  tempDir: string;
  totalBytes: number;
  totalFiles: number;
  /** What cleaning would delete now: nothing while a session works there. */
  cleanableBytes: number;
  cleanableFiles: number;
  /** A session works there, so it is not cleaned. */
  isActive: boolean;
  /** There is more than was counted. */
  truncated: boolean;
}

export interface CoworkTempStoragePreview {
  /** The directory with the most to clean comes first. */
  dirs: CoworkTempDirUsage[];
  bytes: number;
  files: number;
  cleanableBytes: number;
  cleanableFiles: number;
  truncated: boolean;
}

export interface CoworkTempCleanSummary {
  sweptDirs: number;
  deletedFiles: number;
  freedBytes: number;
  skippedEntries: number;
  truncated: boolean;
}
