import { GraphNode, changedNow, follow, mapNode, none, nothing } from "./graph.ts";
import type { Compute } from "./graph.ts";

/**
 * A node that follows whichever node `choose` gives for the outer value. A lower node switches it over, so that it is
 * computed after the switch, with the new node's value.
 */
function switchNode(name: string, compute: Compute, outer: GraphNode, choose: (value: never) => GraphNode): GraphNode {
  const data = mapNode("switch data", (value) => follow(output, choose(value)), outer);
  const output = new GraphNode(name, compute, nothing, data);
  return output;
}

/** Always has the value of the node it follows. */
export const bindNode = (outer: GraphNode, choose: (value: never) => GraphNode): GraphNode =>
  switchNode("bindDynamic", ({ followed }) => (followed ? followed.value : none), outer, choose);

/** Occurs when the node it follows does. */
export const switchEventNode = (outer: GraphNode, choose: (value: never) => GraphNode): GraphNode =>
  switchNode("switch", ({ followed }) => (followed && changedNow(followed) ? followed.value : none), outer, choose);
