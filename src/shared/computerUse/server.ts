/** The name under which the agent runtime knows the desktop server. No other server gets it. */
export const COMPUTER_USE_SERVER_NAME = 'computer-use';

/** The settings of the desktop server, as variables of its environment. */
export const ComputerUseVariable = {
  AskUserUrl: 'CRUBEL_COMPUTER_USE_ASKUSER_URL',
  BridgeSecret: 'CRUBEL_MCP_BRIDGE_SECRET',
  ClientModule: 'CRUBEL_COMPUTER_USE_CLIENT_MODULE',
  Helper: 'CRUBEL_COMPUTER_USE_EXE',
  Home: 'CRUBEL_COMPUTER_USE_HOME',
  Language: 'CRUBEL_COMPUTER_USE_LANGUAGE',
  LogDir: 'CRUBEL_COMPUTER_USE_LOG_DIR',
  LogLevel: 'CRUBEL_COMPUTER_USE_LOG_LEVEL',
  LogRetentionDays: 'CRUBEL_COMPUTER_USE_LOG_RETENTION_DAYS',
  PackageRoot: 'CRUBEL_COMPUTER_USE_RUNTIME_PACKAGE_ROOT',
  McpSdkRoot: 'CRUBEL_COMPUTER_USE_MCP_SDK_ROOT',
  ZodRoot: 'CRUBEL_COMPUTER_USE_ZOD_ROOT',
} as const;
