/*
 * Keeps the MCP servers' records; an update replaces the whole list, so its payload must hold
 * every server.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { McpServerRecord } from '@shared/mcp/records';

const initialState: { servers: McpServerRecord[] } = { servers: [] };

export const mcpSlice = createSlice({
  name: 'mcp',
  initialState,
  reducers: {
    setMcpServers(state, { payload }: PayloadAction<McpServerRecord[]>) {
      state.servers = payload;
    },
  },
});
