import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { DocumentWorker } from '../file/DocumentWorker';
import type { DocumentFailureReason } from '../file/failure';
import type { SentCell } from './sentCells';
import type { SheetAnswer, SheetRequest } from './types';

const LEAST_PAUSE_MS = 1_000;

export interface LoadedSheet {
  rows: SentCell[][];
  /** Includes those that are still on their way. */
  rowCount: number;
  colWidths: number[];
  isCut: boolean;
}

interface Workbook {
  names: string[];
  /** By their place in the workbook. Those that nobody has looked at are not there. */
  sheets: Record<number, LoadedSheet | undefined>;
  error?: DocumentFailureReason;
}

/**
 * The sheets of a file. Each is read when it is the active one. After a change of the file the old sheets stay until
 * there is something new to see.
 */
export function useWorkbook(data: ArrayBuffer | null, fileName: string, active: number): Workbook {
  const [workbook, setWorkbook] = useState<Workbook>({ names: [], sheets: {} });
  const [reader, setReader] = useState<WorkbookReader>();

  useEffect(() => {
    if (!data) return;
    const created = new WorkbookReader(data, fileName, setWorkbook);
    setReader(created);
    return () => created.dispose();
  }, [data, fileName]);

  useEffect(() => reader?.show(active), [reader, active]);
  return workbook;
}

class WorkbookReader {
  private readonly worker: DocumentWorker<SheetRequest, SheetAnswer>;
  private readonly change: Dispatch<SetStateAction<Workbook>>;
  private readonly asked = new Set<number>();
  private workbook: Workbook = { names: [], sheets: {} };
  /** The rows of the sheet that is on its way. */
  private arrived: SentCell[][] = [];
  private colWidths: number[] = [];
  private changed = 0;

  constructor(bytes: ArrayBuffer, fileName: string, change: Dispatch<SetStateAction<Workbook>>) {
    this.change = change;
    this.worker = new DocumentWorker(new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }), {
      onAnswer: answer => this.take(answer),
      onFailure: error => change(last => ({ ...last, error })),
    });
    this.worker.ask({ bytes, fileName });
  }

  show(sheet: number): void {
    if (this.asked.has(sheet)) return;
    this.asked.add(sheet);
    this.worker.ask({ sheet });
  }

  dispose(): void {
    this.worker.dispose();
  }

  private take(answer: SheetAnswer): void {
    if ('names' in answer) {
      this.workbook.names = answer.names;
      return;
    }
    const { sheet, from, rows, ...about } = answer;
    if (from === 0) [this.arrived, this.colWidths] = [[], about.colWidths];
    this.arrived.push(...rows);
    const isWhole = this.arrived.length === about.rowCount;
    if (isWhole) this.worker.settled();
    // Each change costs as much as the sheet is long.
    if (!isWhole && from > 0 && performance.now() - this.changed < LEAST_PAUSE_MS) return;
    this.changed = performance.now();
    // The same ones again, or whatever depends on them would begin anew.
    const loaded = { ...about, colWidths: this.colWidths, rows: [...this.arrived] };
    this.workbook = { ...this.workbook, sheets: { ...this.workbook.sheets, [sheet]: loaded } };
    this.change(this.workbook);
  }
}
