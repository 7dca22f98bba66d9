export const ArtifactPreviewProtocol = {
  /** The scheme under which the window's page shows files of the disk. */
  LocalFile: 'localfile',
} as const;

export const ArtifactBrowserPartition = {
  /** For the cookies and storage of embedded sites. Pages can't choose another one. */
  Default: 'persist:crubel-artifact-browser',
} as const;
