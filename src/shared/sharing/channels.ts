/**
 * Names the channels that the objects in `bridge.ts` pass to `request`. The part before the colon
 * keeps the groups apart, since `List`, `Get` and `UpdateAccessMode` occur in more than one of
 * them. The names are plain text, so a change has to reach everything that uses the same channel.
 */
export const HtmlShareIpc = {
  CreateFromHtmlFile: 'htmlShare:createFromHtmlFile',
  UpdateFromHtmlFile: 'htmlShare:updateFromHtmlFile',
  GetByHtmlFile: 'htmlShare:getByHtmlFile',
  CreateFromArtifactFile: 'htmlShare:createFromArtifactFile',
  UpdateFromArtifactFile: 'htmlShare:updateFromArtifactFile',
  GetByArtifactFile: 'htmlShare:getByArtifactFile',
  UpdateStatus: 'htmlShare:updateStatus',
  UpdateAccessMode: 'htmlShare:updateAccessMode',
} as const;

export const LocalWebServicesIpc = {
  List: 'localWebServices:list',
} as const;

export const ShareDeploymentIpc = {
  DetectProjectCandidates: 'shareDeployment:detectProjectCandidates',
  AnalyzeProjectDirectory: 'shareDeployment:analyzeProjectDirectory',
  SelectPersistencePath: 'shareDeployment:selectPersistencePath',
  CreateNodeDeployment: 'shareDeployment:createNodeDeployment',
  Get: 'shareDeployment:get',
  GetByLocalService: 'shareDeployment:getByLocalService',
  GetPersistence: 'shareDeployment:getPersistence',
  DownloadPersistenceArchive: 'shareDeployment:downloadPersistenceArchive',
} as const;

/**
 * `sites` in `bridge.ts` offers the first eight of these. The two channels for quota reservations
 * have no call there.
 */
export const SiteIpc = {
  List: 'site:list',
  Get: 'site:get',
  UpdateTitle: 'site:updateTitle',
  UpdateAccessMode: 'site:updateAccessMode',
  UpdateAccessStatus: 'site:updateAccessStatus',
  Delete: 'site:delete',
  GetAnalytics: 'site:getAnalytics',
  GetDeploymentQuota: 'site:getDeploymentQuota',
  CreateQuotaReservation: 'site:createQuotaReservation',
  ReleaseQuotaReservation: 'site:releaseQuotaReservation',
} as const;
