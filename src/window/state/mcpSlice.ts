import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface McpServerRecord {
  id: string;
  [field: string]: any;
}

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
