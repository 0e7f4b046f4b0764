export { PageHeaderAction } from "./phone/PageHeaderAction";
