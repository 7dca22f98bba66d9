/**
 * Names the IPC channels for agents, realtime asr sessions, cowork and session patches. A channel
 * is known by its string alone, so the sender and the receiver should both take it from here, and
 * no two entries may share a value. With "as const" each value keeps its literal type, which lets
 * the compiler tell the channels apart.
 */
export const AgentIpcChannel = {
  List: 'agents:list',
  Get: 'agents:get',
  Create: 'agents:create',
  Update: 'agents:update',
  Reorder: 'agents:reorder',
  Delete: 'agents:delete',
  CleanupLegacyIdentityBlock: 'agents:cleanupLegacyIdentityBlock',
  Presets: 'agents:presets',
  PresetTemplates: 'agents:presetTemplates',
  AddPreset: 'agents:addPreset',
} as const;

export const AsrIpcChannel = {
  CreateRealtimeSession: 'asr:realtime:createSession',
} as const;

/**
 * The strings do not follow from the property names by one rule: ForkSession is
 * "cowork:session:fork", but SubmitBtw is "cowork:session:submitBtw". Look a value up here instead
 * of composing it.
 */
export const CoworkIpcChannel = {
  MediaStatusPollUpdate: 'cowork:media:statusPollUpdate',
  ForkSession: 'cowork:session:fork',
  StopSession: 'cowork:session:stop',
  SubTaskHistory: 'cowork:subTask:history',
  SubagentList: 'cowork:subagent:list',
  SubagentListByAgent: 'cowork:subagent:listByAgent',
  SubagentDelete: 'cowork:subagent:delete',
  MarkSessionViewed: 'cowork:session:markViewed',
  SetActiveSession: 'cowork:session:setActive',
  SetCodingOptimization: 'cowork:session:setCodingOptimization',
  ExportSessionDiagnostics: 'cowork:session:exportDiagnostics',
  GetSessionMessageRailIndex: 'cowork:session:getMessageRailIndex',
  OpenSessionFromNotification: 'cowork:session:openFromNotification',
  OpenSessionFromNotificationReady: 'cowork:session:openFromNotificationReady',
  GoalCommand: 'cowork:session:goalCommand',
  SubmitBtw: 'cowork:session:submitBtw',
  AbortBtw: 'cowork:session:abortBtw',
  SubmitSteer: 'cowork:session:submitSteer',
  SessionModelOverrideChanged: 'cowork:session:modelOverrideChanged',
  SessionsChanged: 'cowork:sessions:changed',
  StreamBtwResult: 'cowork:stream:btwResult',
  StreamGoal: 'cowork:stream:goal',
  MemoryReadRaw: 'cowork:memory:readRaw',
  MemoryWriteRaw: 'cowork:memory:writeRaw',
  BootstrapRead: 'cowork:bootstrap:read',
  BootstrapWrite: 'cowork:bootstrap:write',
  TempStorageUsage: 'cowork:tempStorage:usage',
  TempStorageClean: 'cowork:tempStorage:clean',
} as const;

/**
 * Has a prefix of its own, apart from the "cowork:session" channels above.
 */
export const OpenClawSessionIpc = {
  Patch: 'openclaw:session:patch',
} as const;
