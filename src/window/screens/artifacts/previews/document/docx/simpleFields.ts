/*
 * Rewrites each simple field in a part's XML as the runs of a complex one, then has the part parse
 * the changed tree again.
 */
import type { ParsedDocument } from './parsedDocument';

/** The parser passes over simple fields, with all that stands in them. Written as complex ones they are read. */
export function restoreSimpleFields({ parts }: ParsedDocument): void {
  for (const part of parts) {
    const source = part._xmlDocument;
    delete part._xmlDocument;
    // Copied into an array, since the live collection would shrink while fields are replaced.
    const fields = [...(source?.getElementsByTagNameNS('*', 'fldSimple') ?? [])];
    if (fields.length === 0) continue;
    // An outer field comes first and its children are moved, not cloned, so a nested one is still
    // in the tree at its turn.
    for (const field of fields) field.replaceWith(...complexFieldOf(field));
    part.parseXml!(source!.documentElement);
  }
}

function complexFieldOf(field: Element): Element[] {
  const namespace = field.namespaceURI;
  const create = (name: string) => field.ownerDocument.createElementNS(namespace, `w:${name}`);
  const runWith = (child: Element) => {
    const run = create('r');
    run.append(child);
    return run;
  };
  const part = (kind: string) => {
    const element = create('fldChar');
    element.setAttributeNS(namespace, 'w:fldCharType', kind);
    return runWith(element);
  };
  const instruction = create('instrText');
  instruction.textContent = field.getAttributeNS(namespace, 'instr');
  // A field holding one run becomes five.
  return [part('begin'), runWith(instruction), part('separate'), ...field.children, part('end')];
}
