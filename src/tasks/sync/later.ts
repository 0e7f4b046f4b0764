export { later } from "@/core/ui";
