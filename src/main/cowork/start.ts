/*
 * Connects cowork with the rest of the app in two steps. `openCowork` creates the data access and
 * the waiting permissions from the app's basic parts alone. `startCowork` takes that result
 * together with the objects of other domains, gathers them into one set of dependencies, and
 * registers the forwarder and the request handlers with it.
 */
import type { RunGate } from '@main/accounts/types';
import type { Main } from '@main/app/types';
import type { Notifications } from '@main/desktop/types';
import type { Engine } from '@main/engine';
import type { Im } from '@main/im/types';
import {
  cleanupLegacyAgentsMdIdentityBlockInWorkspace,
  emptyDeletedTexts,
  getAgentWorkspacePath,
  type RuntimeModelRefs,
  retireAgentWorkspace,
} from '@main/runtimeConfig';
import type { ScheduledTasks } from '@main/scheduledTasks/types';
import { registerAgentHandlers } from './agents/agentRequests';
import { type CoworkAccess, createCoworkAccess } from './coworkAccess';
import { registerExportRequests } from './exports';
import { registerCoworkHandlers } from './requests';
import type { CoworkHandlerDeps } from './requests/deps';
import { bindCoworkRuntimeForwarder } from './requests/runtimeForwarder';
import { WaitingPermissions } from './requests/waitingPermissions';

export interface Cowork extends CoworkAccess {
  permissions: WaitingPermissions;
  notifications: Notifications;
}

/**
 * These come from other domains and are needed only by `startCowork`, which lets `openCowork` run
 * before they exist.
 */
export interface CoworkNeighbours
  extends Pick<CoworkHandlerDeps, 'router' | 'getGatewayClient' | 'skills' | 'screenshots'> {
  engine: Engine;
  modelRefs: RuntimeModelRefs;
  runGate: RunGate;
  im: Im;
  scheduledTasks: ScheduledTasks;
}

/** Opens the stores, which other domains need before `startCowork` is called. */
export function openCowork({ shell, store, protector, bridge }: Main, notifications: Notifications): Cowork {
  // The one instance goes into the returned object, so the forwarder and the handlers share the
  // same waiting permissions.
  const permissions = new WaitingPermissions(bridge, notifications);
  return { ...createCoworkAccess(store, protector, shell.app.paths), permissions, notifications };
}

/** Connects the window with sessions and agents, in both directions. */
export function startCowork({ shell, store, bridge }: Main, cowork: Cowork, neighbours: CoworkNeighbours): void {
  const { engine, modelRefs, runGate, skills, router, getGatewayClient, im, scheduledTasks, screenshots } = neighbours;
  // A function, so that the engine manager is asked at each use and not once at the start.
  const stateDir = () => engine.getOpenClawEngineManager().getStateDir();
  const mcp = engine.getMcpRuntime();
  // Later entries replace earlier ones of the same name, so the ones written out here win over
  // those from the three spreads.
  const deps: CoworkHandlerDeps = {
    ...cowork,
    ...im,
    ...scheduledTasks,
    bridge,
    router,
    engine,
    modelRefs,
    runGate,
    skills,
    getGatewayClient,
    screenshots,
    settings: store,
    resolveAskUser: (requestId, answer) => mcp.resolveAskUser(requestId, answer),
  };
  bindCoworkRuntimeForwarder(deps);
  registerCoworkHandlers(deps);
  registerExportRequests({ shell, store, bridge });
  // Agent requests get single functions instead of the whole engine and model references. The two
  // for workspaces take only an agent id, since the state directory is filled in here.
  registerAgentHandlers(bridge, {
    ...cowork,
    ...im,
    screenshots,
    getCoworkEngineRouter: () => router,
    resolveDefaultAgentModelRef: () => modelRefs.resolveDefaultAgentModelRef(),
    syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
    cleanupLegacyAgentsMdIdentityBlockInWorkspace,
    resolveAgentWorkspacePath: id => getAgentWorkspacePath(stateDir(), id),
    emptyDeletedTexts,
    retireAgentWorkspace: id => retireAgentWorkspace(stateDir(), id),
  });
}
