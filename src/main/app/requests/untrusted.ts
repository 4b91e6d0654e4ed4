export * from '../../../shared/untrusted.ts'
