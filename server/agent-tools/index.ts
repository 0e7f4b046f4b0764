/** What a room offers to the agent. It stands below all rooms, so that each can give its `rows` to these tables. */

export { AGENT_CONNECTORS, type Connector } from "./connectors";
export { AGENT_RESOURCES, firstLine, matching, type Resource } from "./resources";
export {
  AGENT_TOOLS,
  type Caller,
  dayInput,
  type Fields,
  fieldsOf,
  type Outcome,
  type PreparedCall,
  type Risk,
  type Row,
  riskOfDescription,
  type Tool,
  toolRow,
} from "./tools";
